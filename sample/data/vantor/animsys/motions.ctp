# All that anybody can be told to do. What is endless goes on until it is stopped, and nobody waits for it.

begins [ Peace Ground ]
motions
[
    endless [ Move Idle IdleToo Stand Lean Look Run Waits Noticed Shown ]
    once    [ Jump Land Greet Chosen ]
    loops   [ Work Sit Eat Open ]
]
# The client keeps the first ones of the player's own figure. Lasting ones are told to who comes later.
parameters
[
    kept    [ Ahead Right Rise Turn LookPitch LookRoll LookHeading SlopeAhead SlopeRight ]
    lasting [ Opacity RedPart GreenPart BluePart AlphaPart Tired ]
    others  [ Idle ]
]
