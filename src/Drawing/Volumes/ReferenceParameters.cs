/*
 * Declares volume settings that hold a texture, cubemap or material, or null, and leave all
 * blending behavior to the base class.
 */
namespace Engine.Rendering;

[ScriptApi]
public class TextureParameter(Texture? value, bool overrideState = false) : VolumeParameter<Texture?>(value, overrideState);

[ScriptApi]
public class CubemapParameter(Cubemap? value, bool overrideState = false) : VolumeParameter<Cubemap?>(value, overrideState);

[ScriptApi]
public class MaterialParameter(Material? value, bool overrideState = false) : VolumeParameter<Material?>(value, overrideState);
