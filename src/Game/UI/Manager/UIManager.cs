using Engine;
using Engine.Rendering;
using Engine.UI;
using NimbraRenderer;

namespace VoskPallad;

/// <summary>Gives scripts access to the scene behind the UI: its objects, its visual effects and its cameras.</summary>
[ScriptApi]
public static partial class UIManager
{
    static Volume? sceneBlur;

    /// <summary>Returns a descendant of an object, or the descendant's component of a type.</summary>
    /// <param name="typeName">The name of the type without its namespace. "SceneObject" returns the descendant itself.</param>
    /// <param name="uri">
    /// The name of the descendant, or several names separated by "/". Each name is searched among all descendants of the
    /// previous object. "." returns the object itself.
    /// </param>
    public static Engine.Object? FindChildFromTranform(string typeName, string uri, SceneObject findObj, bool raise_error)
    {
        SceneObject? child = NodeExtend.FindChildX(findObj.transform, uri, false, raise_error)?.sceneObject;
        return typeName == nameof(SceneObject) ? child : child?.GetComponent(typeName);
    }

    /// <summary>
    /// Returns whether two elements with the same parent overlap. Rotation and scale are ignored, and the position of each
    /// element counts as its lower left corner.
    /// </summary>
    public static bool rectOverlaps(RectTransform rectTrans1, RectTransform rectTrans2)
    {
        return GetArea(rectTrans1).Overlaps(GetArea(rectTrans2));

        static Rect GetArea(RectTransform element) =>
            new(element.localPosition.x, element.localPosition.y, element.rect.width, element.rect.height);
    }

    /// <summary>Fades the scene behind the characters of a cut-in to gray.</summary>
    /// <param name="dt">The duration of the fade in seconds.</param>
    /// <param name="dst">The final amount of gray.</param>
    /// <param name="src">The initial amount of gray. -1 starts at the final amount of the previous fade.</param>
    public static void SetBackgroundGray(bool enable, float dt, float dst, float src)
    {
        CutinAsset.enable = enable;
        CutinAsset.LerpFadeAlpha(dt, dst, src);
    }

    public static void SetCutinOutlineFactor(Color col, float scale, float intensity) =>
        (CutinAsset.outlineColor, CutinAsset.outlineScale, CutinAsset.outlineIntensity) = (col, scale, intensity);

    public static void SetCutinOutlineisAlphaClip(bool isAlphaClip) => CutinAsset.isAlphaClip = isAlphaClip;

    public static void SetSceneBrightness(float brightness) => BrightnessData.brightness = brightness;

    /// <summary>
    /// Enables or disables the blur of the scene behind the UI. The volumes of the scene determine its strength, and portraits in
    /// the UI stay sharp. Does nothing in a scene without volumes.
    /// </summary>
    public static void SetGaussianBlur(bool enable)
    {
        if (!sceneBlur.Exists())
        {
            if (SceneObject.FindComponent<Volume>() is null)
                return;
            sceneBlur = new SceneObject("Blur").AddComponent<Volume>();
            sceneBlur.priority = float.MaxValue;
            sceneBlur.isForWindow = true;
            sceneBlur.profile.Add<GaussBlur>().SetAllOverridesTo(false);
        }
        // The camera may use only the volumes on some layers.
        int layers = Camera.main?.GetComponent<NimbraAdditionalCameraData>()?.volumeLayerMask.value ?? 1;
        sceneBlur.sceneObject.layer = layers == 0 ? 0 : System.Numerics.BitOperations.TrailingZeroCount(layers);
        sceneBlur.profile.Get<GaussBlur>()!.m_IsActive.Override(enable);
    }

    /// <summary>Sets the average color of the ambient light. Its variation by direction does not change.</summary>
    public static void SetAmbientProbe(float x, float y, float z)
    {
        SphericalHarmonics probe = SceneLighting.ambientProbe;
        (probe[0, 0], probe[1, 0], probe[2, 0]) = (x, y, z);
        SceneLighting.ambientProbe = probe;
    }

    public static Vector3 GetAmbientProbe()
    {
        SphericalHarmonics probe = SceneLighting.ambientProbe;
        return new(probe[0, 0], probe[1, 0], probe[2, 0]);
    }

    /// <summary>
    /// Does nothing, because the entire scene uses the same ambient probe. The method exists for scripts that load light probes
    /// with a scene.
    /// </summary>
    public static void ReCacLightProbe() { }

    /// <inheritdoc cref="ReCacLightProbe"/>
    public static void MergeLightProbeData(bool enable) { }
}
