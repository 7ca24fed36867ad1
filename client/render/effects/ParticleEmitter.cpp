/*
 * Turns the description of an emitter into stages and a record layout, and then fills packed
 * records with newborn particles. The constructor derives all that depends on the description
 * alone. Start resets the clock, SetPlacement tells where the emitter stands, and Update emits for
 * the time and the way since the last Update, so the placement has to be set before it. Births by
 * interval, by distance and on demand all end in EmitParticle, which writes a record and its time
 * of death under the same index.
 */
#include "client/render/effects/ParticleEmitter.h"

#include <algorithm>
#include <limits>
#include <numbers>

#include "core/Random.h"

using namespace particle_attribute;

namespace {

// Compares exactly: a wave that differs at all from the value needs its attribute in the records.
bool IsConstant(const Waveform& wave, float value) {
    return wave.kind == Waveform::Kind::None && wave.base == value && wave.baseVelocity == 0;
}
bool IsNothing(const WaveVector& waves) {
    return std::ranges::all_of(waves.parts, [](const Waveform& each) { return IsConstant(each, 0); });
}

uint32_t AttributesOf(ParticleMotion motion) {
    switch (motion) {
        case ParticleMotion::None: return 0;
        case ParticleMotion::Thrown:
        case ParticleMotion::Attracted: return StartPlace | EarlierPlace | Velocity | Pulls;
        case ParticleMotion::Path: return BirthTime | StartPlace | EarlierPlace | PathKey;
        case ParticleMotion::Round: return StartPlace | EarlierPlace | Pulls | Point;
        case ParticleMotion::RoundAtStartSpeed: return StartPlace | EarlierPlace | Pulls | Point | StartSpeed;
    }
    return 0;
}

}  // namespace

// --- what the description comes to ----------------------------------------------------------------------------------

ParticleEmitter::ParticleEmitter(const ParticleEmitterDesc& ofSystem, const ParticleEmitterInfo& ofEmitter)
    : system(ofSystem), info(ofEmitter) {
    BuildStages();
    // The stride comes from the attributes, so the layout has to stand before the records are
    // sized.
    layout = ParticleLayout(ComputeAttributes());
    // A total of 0 sets no limit. With 50 at most and a total of 10 there are 10 records, since no
    // more can ever be born.
    capacity = std::min(info.maxParticles, MostParticles);
    if (info.totalParticles) capacity = std::min(capacity, info.totalParticles);
    if (!info.isEnabled) capacity = 0;
    records.resize(size_t{capacity} * layout.Stride());
    deaths.resize(capacity);
}

// What a key tells of, from the last one that told it to the next one that will.
ParticleEmitter::Line ParticleEmitter::LineFrom(int32_t key, uint32_t tells,
                                                Float4 (*read)(const ParticleKeyframe& key)) const {
    // Looks back from `key` to the last key that tells the value and ahead to the next. With width
    // 10 at age 1 and 30 at age 3, a key at age 2 that tells no size gets a growth of 10 and a
    // start of 20. Key -1 is the time before the first key.
    const auto count = static_cast<int32_t>(info.keys.size());
    int32_t from = key, to = key + 1;
    while (from >= 0 && !(info.keys[from].tells & tells))
        from--;
    while (to < count && !(info.keys[to].tells & tells))
        to++;
    // Nothing told yet: the value of the next key holds from the beginning, or the default of a
    // keyframe if none tells it.
    if (from < 0) return {read(to < count ? info.keys[to] : ParticleKeyframe())};
    const ParticleKeyframe& first = info.keys[from];
    // Without a later key, or with one at practically the same age, the value stays as it is; this
    // also avoids dividing by zero.
    if (to == count || !(info.keys[to].age - first.age > Tolerance)) return {read(first)};
    const Float4 growth = (read(info.keys[to]) - read(first)) / (info.keys[to].age - first.age);
    // The start is the value at the age of `key`, where the stage begins, not at that of the key
    // that told it.
    return {read(first) + growth * (info.keys[key].age - first.age), growth};
}

void ParticleEmitter::BuildStages() {
    const auto count = static_cast<int32_t>(info.keys.size());
    int32_t motionKey = -1;
    // One stage more than there are keys: ages 1 and 3 give the stages 0 to 1, 1 to 3, and 3
    // without end.
    for (int32_t key = -1; key < count; key++) {
        Stage& stage = stages.emplace_back();
        stage.begin = key < 0 ? 0 : info.keys[key].age;
        stage.end = key + 1 < count ? info.keys[key + 1].age : std::numeric_limits<float>::max();
        // A motion lasts through later keys until one tells another, so `motionAge` can lie well
        // before the beginning of the stage.
        if (key >= 0 && info.keys[key].tells & ParticleKeyframe::Motion) motionKey = key;
        if (motionKey >= 0) {
            stage.motion = info.keys[motionKey].motion;
            stage.motionKey = static_cast<uint32_t>(motionKey);
            stage.motionAge = info.keys[motionKey].age;
        }
        stage.color = LineFrom(key, ParticleKeyframe::Color, [](const ParticleKeyframe& each) {
            return Float4{each.color.r, each.color.g, each.color.b, each.color.a} * 255.0f;
        });
        stage.size = LineFrom(key, ParticleKeyframe::Size, [](const ParticleKeyframe& each) {
            return Float4{each.width, each.height};
        });
        const Line pull =
            LineFrom(key, ParticleKeyframe::Pull, [](const ParticleKeyframe& each) { return Float4{each.pull}; });
        stage.pull = pull.start[0];
        stage.pullGrowth = pull.growth[0];
    }
}

// Collects only the attributes this emitter needs, which keeps the stride small. It also sets
// `usesAttractors` on the way.
uint32_t ParticleEmitter::ComputeAttributes() {
    uint32_t mask = Place;
    if (system.followsFrame) mask |= FrameOrigin;
    if (!info.keys.empty()) mask |= BirthTime | EarlierPlace | Keys;
    for (const ParticleKeyframe& key : info.keys) {
        if (!(key.tells & ParticleKeyframe::Motion)) continue;
        mask |= AttributesOf(key.motion);
        usesAttractors |= key.motion == ParticleMotion::Attracted;
    }
    if (!IsConstant(info.tail, 0)) mask |= Tail | TailPlace | EarlierTailPlace;
    if (!IsConstant(info.sizeScale, 1)) mask |= SizeScale;
    // A rotation in the world wins over the emitter's own one, which is then not stored; a spin
    // turns whichever of the two is in use.
    const bool turnsInWorld = !IsNothing(info.worldRotation);
    if (turnsInWorld) mask |= StartWorldRotation;
    if (!turnsInWorld && !IsNothing(info.rotation)) mask |= StartRotation;
    if (!IsNothing(info.spin)) mask |= BirthTime | Spin | (turnsInWorld ? WorldRotation : StartRotation | Rotation);
    return mask;
}

// --- births ---------------------------------------------------------------------------------------------------------

void ParticleEmitter::Start(double time) {
    zero = nextEmission = updateTime = stepTime = earlierStepTime = time;
    count = 0;
    emitted = 0;
    walked = 0;
    // The next SetPlacement then sets the earlier frame too, so the way from an old place to the
    // new one does not count as distance travelled.
    isPlaced = false;
}

void ParticleEmitter::SetPlacement(const Frame& newFrame, float newScale) {
    frame = newFrame;
    scale = newScale;
    if (!isPlaced) earlierFrame = frame;
    isPlaced = true;
}

// Tells that no more will be born by time or total; particles may still be alive. A duration of
// about zero has no end.
bool ParticleEmitter::IsDone(double now) const {
    return !info.isEnabled || (!IsNearZero(info.activeDuration) && now > zero + info.activeDuration) ||
           (info.totalParticles && emitted >= info.totalParticles);
}

void ParticleEmitter::Update(double now) {
    if (!info.isEnabled) return;
    // What was to be born before the end still is, however late the frame comes.
    const double until = IsNearZero(info.activeDuration) ? now : std::min(now, zero + info.activeDuration);
    // With a duration of 2, an Update at 2.5 emits up to 2 and leaves `updateTime` at 2.5, so the
    // next one fails this test and emits nothing.
    if (now >= zero && until >= updateTime) {
        EmitByInterval(until, now);
        EmitByDistance(until, now);
    }
    updateTime = std::max(now, zero);
    earlierFrame = frame;
}

uint32_t ParticleEmitter::Room() const {
    return capacity - count;
}

// With the next emission: as many as there may still be.
uint32_t ParticleEmitter::CountOfNext() const {
    // `emitted` can pass the total because skipped births count too; the inner minimum keeps the
    // subtraction from wrapping. With a total of 100, 95 emitted, 10 an emission and room for 3,
    // the answer is 3.
    uint64_t wanted = info.particlesPerEmission;
    if (info.totalParticles)
        wanted = std::min(wanted, info.totalParticles - std::min<uint64_t>(emitted, info.totalParticles));
    return static_cast<uint32_t>(std::min<uint64_t>(wanted, Room()));
}

void ParticleEmitter::EmitByInterval(double until, double now) {
    const double interval = info.emissionInterval;
    if (!(interval > 0) || !(until > nextEmission)) return;
    const double lifetime = info.lifetime.Evaluate(nextEmission - zero);
    if (lifetime < now - nextEmission) {
        // Those would be dead by now.
        const double skipped = std::floor((now - std::max(lifetime, 0.0) - nextEmission) / interval);
        nextEmission += skipped * interval;
        // Skipped births use up the total as if they had happened. The limit keeps the number
        // within what the cast can hold.
        emitted += static_cast<uint64_t>(std::min(skipped * info.particlesPerEmission, 1e15));
    }
    for (uint32_t born = 0; until > nextEmission; nextEmission += interval) {
        // `born` also counts particles that EmitParticle turned away, so even a tiny interval ends
        // after as many births as there are records. Setting `nextEmission` to now drops the rest.
        const uint32_t next = CountOfNext();
        // Nobody makes up for what found no room.
        if (next == 0 || born >= capacity) return static_cast<void>(nextEmission = now);
        for (uint32_t i = 0; i < next; i++)
            EmitParticle(now, nextEmission, {});
        emitted += next;
        born += next;
    }
}

// What is left of one way counts for the next, so that slow things leave as much behind as fast ones.
void ParticleEmitter::EmitByDistance(double until, double now) {
    const double step = info.distancePerEmission, seconds = until - updateTime;
    const Vector way = frame.origin - earlierFrame.origin;
    const double length = way.Length();
    if (!(step > 0) || !(length > 0)) return;
    // Distance along this way to the first birth. With a step of 2, 1.5 already walked and a
    // length of 5, births fall at 0.5, 2.5 and 4.5, and 0.5 is carried over.
    double place = step - walked;
    walked = std::fmod(walked + length, step);
    const double lifetime = info.lifetime.Evaluate(until - zero);
    if (lifetime < now - updateTime) {
        // Where on the way a particle would be dying just now. A length of 10 in 4 s with a
        // lifetime of 1 gives 7.5; a first place of 2 with a step of 2 then moves on to 8, still
        // on the same grid.
        const double alive = length * (now - lifetime - updateTime) / seconds;
        if (alive > place) place += std::ceil((alive - place) / step) * step;
    }
    for (uint32_t born = 0; place <= length && born < capacity; place += step) {
        const uint32_t next = CountOfNext();
        if (next == 0) return;
        // The offset leads back from the present frame: a part of 0.25 lies three quarters of the
        // way behind it, a part of 1 at the frame itself.
        const double part = place / length;
        for (uint32_t i = 0; i < next; i++)
            EmitParticle(now, updateTime + seconds * part, way * static_cast<float>(part - 1));
        emitted += next;
        born += next;
    }
}

// One emission at once, outside the schedule: `nextEmission` stays as it is, but the births count
// towards the total.
void ParticleEmitter::Emit(double now, const Vector& offset) {
    const uint32_t next = CountOfNext();
    for (uint32_t i = 0; i < next; i++)
        EmitParticle(now, now, offset);
    emitted += next;
}

Vector ParticleEmitter::BirthDirection(double time) const {
    Vector direction = frame.LocalToGlobalVec(ValueAt(info.direction, time));
    // Chance decides only where the description gives no direction; if even that comes to nothing,
    // the y axis serves.
    if (info.hasRandomDirection && direction.IsNearZero())
        direction = {RandomFloat(-1, 1), RandomFloat(-1, 1), RandomFloat(-1, 1)};
    direction = direction.Length() < Tolerance ? Vector{0, 1, 0} : direction.Normalized();

    const float least = info.spreadMinimum.Evaluate(time), most = info.spreadMaximum.Evaluate(time);
    Axes axes;
    // Tilts the direction by an angle between the two limits, in degrees, and turns it to any
    // side. A tilt of 30 keeps 0.87 along the direction and puts 0.5 sideways. With no real range
    // between the limits the direction stays as it is.
    if (!(most - least > Tolerance) || !axes.SetFacing(direction)) return direction;
    const float away = RandomFloat(least, most) * RadiansPerDegree;
    const float around = RandomFloat(0, 2 * std::numbers::pi_v<float>);
    return direction * Cosine(away) + (axes.right * Cosine(around) + axes.up * Sine(around)) * Sine(away);
}

Vector ParticleEmitter::BirthOffset(double time, const Vector& direction) const {
    // The area is the full width, so `half` serves as radius; only a line uses the whole size as
    // its length.
    const float size = info.emissionArea.Evaluate(time), half = size / 2;
    const auto anywhere = [] { return RandomFloat(-1, 1); };
    Vector offset;
    switch (info.shape) {
        case ParticleShape::Point: break;
        case ParticleShape::Rectangle:
            offset = {RandomFloat(-half, half), RandomFloat(-half, half), 0};
            if (!info.fillsShape) {
                const int32_t edge = RandomInt(0, 3);
                // Moves the point onto one edge: 0 and 2 fix x at -half and half, 1 and 3 do the
                // same for y.
                offset[edge % 2] = edge < 2 ? -half : half;
            }
            break;
        case ParticleShape::Circle:
        case ParticleShape::Sphere:
            offset = {anywhere(), anywhere(), info.shape == ParticleShape::Sphere ? anywhere() : 0};
            // The radius is drawn evenly, so a filled circle or sphere is denser towards its
            // middle.
            offset = offset.Normalized() * (info.fillsShape ? RandomFloat(0, half) : half);
            break;
        case ParticleShape::Line: offset = direction * RandomFloat(0, size); break;
    }
    return offset + ValueAt(info.emissionOffset, time);
}

// `offset` leads from the frame as it stands now to where it was.
void ParticleEmitter::EmitParticle(double now, double birth, const Vector& offset) {
    const double time = birth - zero;
    const double death = birth + info.lifetime.Evaluate(time);
    // Births dated back may already be over by now; those take no record.
    if (!(death > now) || count == capacity) return;
    uint8_t* const particle = &records[size_t{count} * layout.Stride()];
    deaths[count++] = death;
    // The record may hold the remains of an earlier particle. What is not set below, such as
    // Pulls, begins at zero.
    std::fill_n(particle, layout.Stride(), uint8_t{0});

    const Vector towards = ValueAt(info.direction, time).Normalized();
    // Uses the frame and scale as they are now, even for a birth dated back; only the origin is
    // corrected, through the offset.
    const Vector place = frame.LocalToGlobalVec(BirthOffset(time, towards)) * scale;
    // The spread applies to the velocity alone; the birth place above follows the direction before
    // it is spread.
    const Vector velocity = BirthDirection(time) * (info.startSpeed.Evaluate(time) * scale);
    layout.Set(particle, BirthTime, birth);
    layout.Set(particle, FrameOrigin, frame.origin + offset);
    // All places begin as the same one, so a newborn shows no movement and no length of tail
    // before its first step.
    for (const uint32_t attribute : {StartPlace, Place, EarlierPlace, TailPlace, EarlierTailPlace})
        layout.Set(particle, attribute, place);
    layout.Set(particle, Velocity, velocity);
    layout.Set(particle, StartSpeed, velocity.Length());
    layout.Set(particle, Point, NoPoint);
    layout.Set(particle, Keys, ParticleKeyState());
    if (layout.Has(SizeScale)) layout.Set(particle, SizeScale, info.sizeScale.Evaluate(time));
    if (layout.Has(Tail)) layout.Set(particle, Tail, info.tail.Evaluate(time));
    if (layout.Has(Spin)) layout.Set(particle, Spin, ValueAt(info.spin, time));
    if (layout.Has(StartRotation)) {
        const Vector rotation = ValueAt(info.rotation, time);
        layout.Set(particle, StartRotation, rotation);
        layout.Set(particle, Rotation, rotation);
    }
    if (layout.Has(StartWorldRotation)) {
        const Vector rotation = ValueAt(info.worldRotation, time);
        layout.Set(particle, StartWorldRotation, rotation);
        layout.Set(particle, WorldRotation, rotation);
    }
    // As far as the others have come.
    if (stepTime > birth) MoveNewborn(particle, stepTime - birth);
}
