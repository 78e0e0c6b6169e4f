#pragma once
// Solid figures of coloured triangles on bones, for the few that must turn in space. data/motion/motion.md tells the files. They are
// lit and sorted here and drawn as plain triangles, so they need no depth and mix with sprites.
#include "engine/scene/actions.h"
#include "engine/scene/node.h"

struct MeshBone {
    std::string name;
    int parent = -1;
    Vec3 position;
};

class MeshModel : public Ref {
public:
    static MeshModel* load(const std::string& file);  // autoreleased; null and one log line when missing or damaged
    static MeshModel* parse(std::string_view json, const std::string& file);

    struct Part {
        int bone = 0;
        std::vector<Vec3> points, normals;
        std::vector<uint16_t> triangles;
        std::vector<Color3B> colors;  // of each point
    };
    std::vector<MeshBone> bones;
    std::vector<Part> parts;
};

class MeshClip : public Ref {  // how a model moves
public:
    static MeshClip* load(const std::string& file);
    static MeshClip* parse(std::string_view json, const std::string& file);

    struct Key {
        float time;
        Vec3 rotation, move;
    };
    float length = 0;
    std::map<std::string, std::vector<Key>> tracks;  // by bone
};

class MeshNode : public Node {
public:
    static MeshNode* create(const std::string& file);  // null when it can't be read
    bool initWithModel(MeshModel* model);
    void pose(const MeshClip& clip, float time);
    Rect boundingBox() const override;  // of what was last drawn
    bool isOnScreen() const { return m_onScreen; }
    void visit(Renderer& renderer, const Affine& parent, bool parentMoved) override;  // turned about x, y and z as the node is
    void draw(Renderer& renderer, const Affine& transform) override;

private:
    struct Face {
        float depth;
        uint16_t corners[3];
    };
    void place();
    CCSafeObject<MeshModel> m_model;
    std::vector<Mat4> m_bones;
    std::vector<Vec3> m_points;    // turned, z towards the eye
    std::vector<float> m_light;    // of each point
    std::vector<Face> m_faces;     // those that look at the eye, far ones first
    Vec3 m_placedAt{-1e9f, 0, 0};  // the rotation for which the above holds
    Rect m_bounds;
    bool m_onScreen = true;
};

class PlayMeshClip : public ActionInterval {  // once
public:
    static PlayMeshClip* create(MeshClip* clip);
    void update(float progress) override;
    PlayMeshClip* clone() const override { return create(m_clip); }

private:
    CCSafeObject<MeshClip> m_clip;
};
