// What scripts do with vectors, planes, rays, spheres, headings and colours.

#include "client/script/NativeCall.h"
#include "core/math/Frame.h"
#include "core/math/Heading.h"
#include "core/math/Plane.h"
#include "core/math/RGBAColor.h"
#include "core/math/Sphere.h"

namespace {

// Gives scripts the arithmetic of vectors, planes, rays, spheres, headings and colors. Most
// entries pass straight on to a method or field of the math class. Methods that take their object
// as const return a new value or write into an argument, while the others change the object they
// are called on. Texts are written into a string that the script supplies, and this template does
// so for any class with a ToString.
template <class T>
constexpr NativeFunction WriteText =
    Plain<[](const T& value, OrnReferred<wpstring> text) { *text = value.ToString().ToWide(); }>;

// Cross and Dot return a result and leave both vectors alone, while Normalize, Add, Subtract and
// Scale change the first one. Scale by 2 turns (1, 2, 3) into (2, 4, 6), so a script that needs
// the old vector must copy it first, with Assign for example.
constexpr NativeMethod VectorMethods[] = {
    {1, "Cross", Native<[](const Vector& a, const Vector& b) { return a.Cross(b); }>},
    {2, "Dot", Native<[](const Vector& a, const Vector& b) { return a.Dot(b); }>},
    {3, "Length", Native<[](const Vector& vector) { return vector.Length(); }>},
    {4, "Touch", Plain<[](const Vector&) {}>},
    {5, "Normalize", Native<[](Vector& vector) { vector = vector.Normalized(); }>},
    {6, "Set", Native<[](Vector& vector, float x, float y, float z) {
         vector = {x, y, z};
     }>},
    {7, "Add", Native<[](Vector& vector, const Vector& other) { vector += other; }>},
    {8, "Subtract", Native<[](Vector& vector, const Vector& other) { vector -= other; }>},
    {9, "Scale", Native<[](Vector& vector, float factor) { vector = vector * factor; }>},
    {10, "Assign", Native<[](Vector& vector, const Vector& other) { vector = other; }>},
    {11, "Equals", Native<[](const Vector& a, const Vector& b) { return a.IsEqual(b); }>},
    {12, "GetX", Native<[](const Vector& vector) { return vector.x; }>},
    {13, "GetY", Native<[](const Vector& vector) { return vector.y; }>},
    {14, "GetZ", Native<[](const Vector& vector) { return vector.z; }>},
    {15, "Format", WriteText<Vector>},
};

// Takes over the origin alone; the rest of the frame, such as its rotation, stays as it was.
constexpr NativeMethod FrameMethods[] = {
    {1, "AssignOrigin", Plain<[](Frame& frame, const Frame& other) { frame.origin = other.origin; }>},
};

constexpr NativeMethod HeadingMethods[] = {
    {1, "SetDegrees", Member<&Heading::SetDegrees>},
    {2, "GetDegrees", Member<&Heading::GetDegrees>},
    {3, "GetSigned", Member<&Heading::GetSignedDegrees>},
    {4, "IsWithin", Member<&Heading::WithinDelta>},
    {5, "ToText", Plain<[](const Heading& heading, OrnReferred<wpstring> text) { *text = heading.ToCompassText(); }>},
};

// SolveZ is handed the script's own vector to work on and returns nothing, so the result is found
// in that vector.
constexpr NativeMethod PlaneMethods[] = {
    {1, "DistanceTo", Member<&Plane::Distance>},
    {2, "SolveZ", Plain<[](const Plane& plane, OrnReferred<Vector> point) { plane.SolveZ(*point); }>},
    {3, "SetFromNormalAndPoint", Member<&Plane::SetFromNormalAndPoint>},
    {4, "ToText", WriteText<Plane>},
};

// A ray without an end holds the value Unbounded as its length. GetLength returns that value like
// any other, so a script should ask IsBounded before it counts with the length. Normalize changes
// the direction only and doesn't adjust the length to it.
constexpr NativeMethod RayMethods[] = {
    {1, "SetFromPoints", Member<&Ray::SetFromPoints>},
    {2, "SetFromDelta", Member<&Ray::SetFromDelta>},
    {3, "GetDirection", Getter<&Ray::direction>},
    {4, "GetOrigin", Getter<&Ray::origin>},
    {5, "GetEnd", Member<&Ray::GetEnd>},
    {6, "GetLength", Getter<&Ray::length>},
    {7, "IsBounded", Plain<[](const Ray& ray) { return ray.length != Ray::Unbounded; }>},
    {8, "Normalize", Plain<[](Ray& ray) { ray.direction = ray.direction.Normalized(); }>},
};

constexpr NativeMethod SphereMethods[] = {
    {1, "GetCenter", Getter<&Sphere::center>},
    {2, "GetRadius", Getter<&Sphere::radius>},
    {3, "Intersects", Member<&Sphere::IntersectsSphere>},
};

constexpr NativeMethod ColorMethods[] = {
    {1, "Set", Plain<[](RGBAColor& color, float r, float g, float b, float a) {
         color = {r, g, b, a};
     }>},
    {2, "Scale", Plain<[](RGBAColor& color, float factor) {
         // Alpha is kept, so scaling changes the brightness and not how opaque the color is.
         // Nothing is clamped: (0.5, 0.25, 1, 0.5) scaled by 2 becomes (1, 0.5, 2, 0.5).
         color = {color.r * factor, color.g * factor, color.b * factor, color.a};
     }>},
    {3, "SetAlpha", Setter<&RGBAColor::a>},
    {4, "FromARGB", Member<&RGBAColor::FromARGB>},
    {5, "ToARGB", Member<&RGBAColor::ToARGB>},
};

// Each table is tied to its class by the template argument, and its functions take that class
// first, so the two must be changed together.
const NativesOf<Vector> vectors(VectorMethods);
const NativesOf<Frame> frames(FrameMethods);
const NativesOf<Heading> headings(HeadingMethods);
const NativesOf<Plane> planes(PlaneMethods);
const NativesOf<Ray> rays(RayMethods);
const NativesOf<Sphere> spheres(SphereMethods);
const NativesOf<RGBAColor> colors(ColorMethods);

}  // namespace
