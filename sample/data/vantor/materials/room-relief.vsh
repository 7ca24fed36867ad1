; Walls whose corners know their light, and the way from which most of it comes (v5, in the texture's axes; as all of a
; vertex's vectors it has its last two members the other way round). A normal map is compared with that way. How much of
; the light a level wall gets is in the colour already, so it is taken out again.
vs.1.1
m4x4 oPos, v0, c3
mov oT0, v6
mov oT1, v6

dp3 r0.w, v5, v5
rsq r0.w, r0.w
mul r0, v5.xzyw, r0.w
mad oD0, r0, c0.z, c0.z

max r1.w, r0.z, c0.z
rcp r1.w, r1.w
mul r1, v2, r1.w
mul oD1, r1, c0.z         ; the stages double it

m4x3 r2.xyz, v0, c7
dp3 r2.w, r2, r2
rsq r2.w, r2.w
rcp r2.w, r2.w
sub r2.x, c1.y, r2.w
mul oFog.x, r2.x, c1.z
