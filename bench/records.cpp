// What a server says when objects appear, packed and read again, beside protobuf with the same fields; and finding a
// property beside a map of the standard library.

#include <unordered_map>

#include "bench/Bench.h"
#include "bench/records.pb.h"
#include "client/qualities/ObjectRecords.h"
#include "client/qualities/Qualities.h"

namespace {

// Builds one hundred object descriptions twice, as the client's own record and as a protobuf
// message, then times packing and reading each kind back. MakePeers takes the finished record and
// its index, so both sides carry the same varying numbers. A second comparison looks up integer
// properties in a set that falls back on a base set, against a pair of hash maps searched in the
// same order. The data is made before the timed work begins, and a body that can't be read back
// aborts the program.
constexpr uint32_t Objects = 100'000;
// The timed loops walk round these with i % Different, so body 0 comes again at i = 100. It has to
// stay above 50, because CompareBodies prints the sizes of body 50.
constexpr uint32_t Different = 100;

// A villager in his own clothes who stands somewhere and does something.
CreateObjectBody MakeOurs(uint32_t i) {
    CreateObjectBody body;
    // The base is 2 to the power of 32, so the id does not fit in 32 bits and both formats have to
    // carry a wide one.
    body.id = static_cast<InstanceID>(0x100000000 + i);
    // Seven parents take turns: body 50 gets 0x1F000002, since 50 % 7 is 1.
    body.visual.parent = 0x1F000001 + i % 7;
    body.visual.scale = {1, 1, 1.05f};
    for (const uint32_t key : {1, 2, 3})
        (void)body.visual.SetPartEntry(VisualDesc::BuiltInPart, 0x20000002, {key, 0.5f});
    PhysicsDesc& physics = body.physics;
    physics.instanceStamp = static_cast<uint16_t>(i);
    physics.style = 0x40000001;
    physics.motions.emplace_back(0x40000002).speed = 0.9f;
    physics.parameters[3] = {1, 0.5f};
    physics.parameters[7] = {2, 0.5f};
    physics.position = Position(0x0F0F0021, Frame({static_cast<float>(i), 8, 33}, Quaternion::Identity));
    physics.velocity = {1, 2, 0};
    physics.stamps = {1, 1, 0, 2};
    gmWeenieDesc& weenie = body.weenie;
    StringInfo name;
    name.SetRaw(1234567 + i, 0x25000004);
    weenie.Set<PropertyKind::StringInfo>(256, name);
    weenie.Set<PropertyKind::DID>(257, 0x1F000002);
    weenie.Set<PropertyKind::IID>(258, InstanceID{77});
    weenie.Set<PropertyKind::Float>(298, 60);
    // Each value is its property's id plus the index, so body 50 holds 312 under 262. MakePeers
    // writes the same five sums into named fields.
    for (const uint32_t id : {262, 3, 4, 7, 5})
        weenie.Set<PropertyKind::Int>(id, static_cast<int32_t>(id + i));
    weenie.Set<PropertyKind::Bool>(702, 1);
    return body;
}

void Set(peer::Vector* to, const Vector& from) {
    to->set_x(from.x);
    to->set_y(from.y);
    to->set_z(from.z);
}

// The index must be the one MakeOurs was given, as the name and the five counts are worked out
// from it again. Some constants, such as the table, the keys and the motion, are written out in
// both functions; change them together, for nothing compares the contents of the two.
peer::CreateObject MakePeers(const CreateObjectBody& body, uint32_t i) {
    peer::CreateObject object;
    object.set_id(static_cast<uint64_t>(body.id));
    peer::Visual& visual = *object.mutable_visual();
    visual.set_parent(body.visual.parent);
    Set(visual.mutable_scale(), body.visual.scale);
    visual.mutable_whole()->set_id(VisualDesc::BuiltInPart);
    peer::Application& application = *visual.mutable_whole()->add_applications();
    application.set_table(0x20000002);
    for (const uint32_t key : {1, 2, 3}) {
        peer::Setting& setting = *application.add_settings();
        setting.set_key(key);
        setting.set_value(0.5f);
    }
    peer::Physics& physics = *object.mutable_physics();
    physics.set_instance_stamp(body.physics.instanceStamp);
    physics.set_style(body.physics.style);
    peer::Behavior& motion = *physics.add_motions();
    motion.set_motion(0x40000002);
    motion.set_speed(0.9f);
    for (const auto& [key, value] : body.physics.parameters) {
        peer::Parameter& parameter = *physics.add_parameters();
        parameter.set_key(key);
        parameter.set_target(value.target);
        parameter.set_rate(value.rate);
    }
    physics.mutable_position()->set_cell(body.physics.position.cellId);
    Set(physics.mutable_position()->mutable_origin(), body.physics.position.frame.origin);
    // The w of the identity rotation that MakeOurs gives the frame; x, y and z are zero and stay
    // unset.
    physics.mutable_position()->set_w(1);
    Set(physics.mutable_velocity(), body.physics.velocity);
    physics.set_gaze_pitch(1);
    physics.set_gaze_heading(1);
    for (const uint32_t stamp : body.physics.stamps)
        physics.add_stamps(stamp);
    peer::Weenie& weenie = *object.mutable_weenie();
    weenie.mutable_name()->set_token(1234567 + i);
    weenie.mutable_name()->set_table(0x25000004);
    weenie.set_looks(0x1F000002);
    weenie.set_container(77);
    weenie.set_range(60);
    weenie.set_bools(1);
    weenie.set_count(static_cast<int32_t>(262 + i));
    weenie.set_kind(static_cast<int32_t>(3 + i));
    weenie.set_uses(static_cast<int32_t>(4 + i));
    weenie.set_places(static_cast<int32_t>(7 + i));
    weenie.set_state(static_cast<int32_t>(5 + i));
    return object;
}

void CompareBodies() {
    std::vector<CreateObjectBody> ours;
    std::vector<peer::CreateObject> peers;
    for (uint32_t i = 0; i < Different; i++) {
        ours.push_back(MakeOurs(i));
        peers.push_back(MakePeers(ours.back(), i));
    }
    std::printf("    a body has %u bytes, the peer's %zu\n", ours[50].GetPackSize(), peers[50].ByteSizeLong());

    std::vector<uint8_t> bytes;
    std::string peerBytes;
    bench::Compare(
        "100,000 create-object bodies, there and back",
        [&] {
            for (uint32_t i = 0; i < Objects; i++) {
                const CreateObjectBody& body = ours[i % Different];
                // Pack answers the size it needs even when the buffer is too small. The first
                // round meets an empty buffer, grows it and packs again; later rounds pack twice
                // only for a larger body.
                const uint32_t size = body.Pack(bytes);
                if (size > bytes.size()) {
                    bytes.resize(size);
                    body.Pack(bytes);
                }
                CreateObjectBody read;
                // The buffer doesn't shrink, so the reader gets just the bytes of this body and
                // not what a longer one left behind.
                if (!read.UnPack({bytes.data(), size})) std::abort();
                bench::Keep(read.id);
            }
        },
        [&] {
            for (uint32_t i = 0; i < Objects; i++) {
                peers[i % Different].SerializeToString(&peerBytes);
                peer::CreateObject read;
                if (!read.ParseFromString(peerBytes)) std::abort();
                bench::Keep(read.id());
            }
        });
}

void FindProperties() {
    constexpr uint32_t Properties = 30;
    const auto base = MakeRef<Qualities>();
    Qualities own;
    std::unordered_map<uint32_t, int32_t> peerOwn, peerBase;
    for (uint32_t i = 0; i < Properties; i++) {
        base->SetInt(1000 + i, 1);
        peerBase.emplace(1000 + i, 1);
        // Odd steps stop here, so the upper level holds only the fifteen even ids, with 2, while
        // the base has all thirty, with 1.
        if (i % 2) continue;
        own.SetInt(1000 + i, 2);
        peerOwn.emplace(1000 + i, 2);
    }
    own.SetBase(base);
    bench::Compare(
        "5,000,000 properties of two levels",
        [&] {
            int32_t sum = 0, value = 0;
            for (uint32_t i = 0; i < 5'000'000; i++) {
                // 7 and 30 share no factor, so the steps 0, 7, 14, 21, 28, 5 and so on reach each
                // of the thirty ids before repeating. Half the lookups end in the upper level and
                // half go on to the base.
                own.InqInt(1000 + i * 7 % Properties, value);
                sum += value;
            }
            bench::Keep(sum);
        },
        [&] {
            int32_t sum = 0;
            for (uint32_t i = 0; i < 5'000'000; i++) {
                const uint32_t id = 1000 + i * 7 % Properties;
                const auto found = peerOwn.find(id);
                // The second find needs no check, because the base map holds each id that the loop
                // can make.
                sum += found != peerOwn.end() ? found->second : peerBase.find(id)->second;
            }
            bench::Keep(sum);
        });
}

}  // namespace

int main() {
    CompareBodies();
    FindProperties();
    // Frees what protobuf keeps for the whole process. It has to come last, after CompareBodies
    // has returned and its messages are gone.
    google::protobuf::ShutdownProtobufLibrary();
}
