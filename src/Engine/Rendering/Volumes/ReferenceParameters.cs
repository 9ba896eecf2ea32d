/*
 * Closes the generic parameter over reference types without overriding Restrict or Blend, so a
 * blend takes the target's reference whole, at a weight of 0.1 just as at 1.
 */
namespace Engine.Rendering;

public class TextureParameter(Texture? value, bool overrideState = false) : VolumeParameter<Texture?>(value, overrideState);

public class CubemapParameter(Cubemap? value, bool overrideState = false) : VolumeParameter<Cubemap?>(value, overrideState);

public class MaterialParameter(Material? value, bool overrideState = false) : VolumeParameter<Material?>(value, overrideState);

/// <summary>Holds a plain object, which volumes share and never blend.</summary>
public class ObjectParameter<T>(T value, bool overrideState = false) : VolumeParameter<T>(value, overrideState)
    where T : class;
