/*
 * Declares types without defining them, which is enough for pointers, references and function
 * declarations and spares a header the includes behind them.
 */
#pragma once
// Names of the engine's types, for headers that only point to them.
#include <cstdint>

// Code that calls a method, derives from a type, deletes an object or asks for its size needs the
// header with the definition.
class Ref; class AutoreleasePool; class Ticket;
class String; class Integer; class Bool; class Float; class Double; class Array; class Dictionary; class CallFunc;
struct DictKey;
class Value;
// Enough to name CCSafeObject<Node> in a declaration; a member of that type needs the template's
// definition.
template <class T> class CCSafeObject;

// A member held by value needs the full definition; a pointer, a reference or a declared parameter
// does without.
struct Vec2; struct Size; struct Rect; struct Vec3; struct Mat4; struct Color3B; struct Color4B; struct Color4F;

class Node; class Scene; class Layer; class LayerColor; class LayerGradient;
class Sprite; class Scale9Sprite; class ProgressTimer; class DrawPolygon; class ClipNode; class RenderTexture;
class Camera; class Director; class View; class Scheduler; class EventDispatcher;
class Touch; class Event; class EventListener; class TouchListener; class TouchesListener; class KeyListener;
class Action; class FiniteTimeAction; class ActionInterval; class ActionInstant; class ActionManager; class Animation;

class Texture; class TextureCache; class SpriteFrame; class SpriteFrameCache; class Program; class ProgramCache;
class Image; class Renderer; class DrawBackend;
class Label; class LabelBMFont; class LabelTTF; class BitmapFont; class SystemFont;

class ParticleSystemQuad; struct ParticleSettings; class TMXMapInfo; class TMXTiledMap;
class SkeletonData; class SkeletonNode;

class ScrollView; class TableView; class TableViewCell; class TableViewDelegate; class TableViewDataSource;
class Control; class ControlButton; class ControlSlider; class EditBox; class EditBoxDelegate; class TextFieldTTF; class VideoPlayer; class WebView;

class LayoutReader; class AnimationManager;
class FileUtils; class UserDefault; class HttpRequest; class HttpResponse; class HttpClient; class AudioEngine;
