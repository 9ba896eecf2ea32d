using Engine;
using Engine.Rendering;
using Engine.UI;
using NimbraRenderer;

namespace VoskPallad;

/// <summary>Through this scripts reach what lies behind their screens: what stands in the scene, how that looks, and who films it.</summary>
[ScriptApi]
public static partial class UIManager
{
    static Volume? sceneBlur;

    /// <summary>An object below another one, or the component of a type that it has.</summary>
    /// <param name="typeName">The name of the type, without its namespace.</param>
    /// <param name="uri">The names that lead to the object, with "/" between them.</param>
    public static Engine.Object? FindChildFromTranform(string typeName, string uri, SceneObject findObj, bool raise_error)
    {
        SceneObject? child = NodeExtend.FindChildX(findObj.transform, uri, false, raise_error)?.sceneObject;
        return typeName == nameof(SceneObject) ? child : child?.GetComponent(typeName);
    }

    /// <summary>Two upright elements with the same parent lie over each other. They count as if their places were their corners.</summary>
    public static bool rectOverlaps(RectTransform rectTrans1, RectTransform rectTrans2)
    {
        return Area(rectTrans1).Overlaps(Area(rectTrans2));

        static Rect Area(RectTransform element) =>
            new(element.localPosition.x, element.localPosition.y, element.rect.width, element.rect.height);
    }

    /// <summary>Lets the scene behind the figures of a cut-in fade to grey within some seconds.</summary>
    /// <param name="dst">How grey it becomes.</param>
    /// <param name="src">How grey it is at first; -1 for as it is.</param>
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
    /// Blurs the scene behind the screens, as strongly as its volumes say; portraits on them stay sharp. A scene without any knows no effects.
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
        // The camera may read the volumes of some layers only.
        int layers = Camera.main?.GetComponent<NimbraAdditionalCameraData>()?.volumeLayerMask.value ?? 1;
        sceneBlur.sceneObject.layer = layers == 0 ? 0 : System.Numerics.BitOperations.TrailingZeroCount(layers);
        sceneBlur.profile.Get<GaussBlur>()!.m_IsActive.Override(enable);
    }

    /// <summary>Sets the mean of the light from all around; its directions stay.</summary>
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

    /// <summary>For scripts that have loaded light probes with a scene: the light of all places comes from the one ambient probe.</summary>
    public static void ReCacLightProbe() { }

    /// <inheritdoc cref="ReCacLightProbe"/>
    public static void MergeLightProbeData(bool enable) { }
}
