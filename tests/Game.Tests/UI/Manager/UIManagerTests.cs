/*
 * Exercises the static helpers of UIManager for raycasts, child lookup, scene brightness, blur and
 * the combat camera. The constructor supplies a camera tagged as the main one, which the raycast,
 * blur and combat camera tests work with. The helpers take no instance and write to shared state,
 * so results are read back from static classes, from the volume stack or from components on that
 * camera, and some tests put values back at the end.
 */
using Engine;
using Engine.Rendering;
using Engine.UI;
using NimbraRenderer;
using VoskEngine;
using VoskPallad;

namespace GameTests.Manager;

public sealed class UIManagerTests : UITest
{
    readonly Camera camera;

    public UIManagerTests()
    {
        camera = new SceneObject("Eye") { tag = "MainCamera" }.AddComponent<Camera>();
        camera.enabled = true;
    }

    [Fact]
    public void RaycastFindsObjectsInSelectedLayers()
    {
        const string layer = "Terrain";
        SceneObject box = new("Box") { layer = LayerMask.NameToLayer(layer) };
        box.AddComponent<BoxCollider>();
        box.transform.position = new(0f, 0f, 10f);
        float x = Width / 2,
            y = Height / 2;
        // The box is one unit deep around z = 10, so the ray from the screen centre meets its
        // front at 9.5. A range of 5 ends before it and yields the default value.
        AssertNear(new(0f, 0f, 9.5f), UIManager.GetRayCastPosition(x, y, 0f, 50f, layer));
        Assert.Equal(default, UIManager.GetRayCastPosition(x, y, 0f, 5f, layer));
        Assert.Same(box, UIManager.GetRayCastObj(x, y, 0f, 50f, layer));
        Assert.Same(box, UIManager.GetRayCastObj(x, y, 0f, 50f, ["Default", layer]));
        Assert.Null(UIManager.GetRayCastObj(x, y, 0f, 50f, "Default"));
        Assert.Null(UIManager.GetRayCastObj(x, y, 0f, 50f, Array.Empty<string>()));
        // The ray starts at height 20 above the box and points down. Its direction has length 7,
        // so it need not be normalized.
        Assert.Same(box, UIManager.GetRayCastObjByRay(0f, 20f, 10f, 0f, -7f, 0f, 50f, layer));
        // An unknown layer name selects layer 31. This agrees with C# shifts, which take the count
        // modulo 32, so that 1 << -1 sets bit 31.
        box.layer = 31;
        Assert.Same(box, UIManager.GetRayCastObj(x, y, 0f, 50f, "no layer"));
    }

    [Fact]
    public void ChildComponentsAreFoundAndOverlapIsDetected()
    {
        Image panel = Add<Image>(0f, 0f, 100f, 100f),
            inner = Add<Image>(10f, 0f, 20f, 20f, panel),
            other = Add<Image>(30f, 0f, 20f, 20f, panel);
        inner.sceneObject.name = "inner";
        Assert.Same(inner, UIManager.FindChildFromTranform("Image", "inner", panel.sceneObject, true));
        Assert.Same(inner.sceneObject, UIManager.FindChildFromTranform("SceneObject", "inner", panel.sceneObject, true));
        Assert.Null(UIManager.FindChildFromTranform("Label", "inner", panel.sceneObject, false));
        // Both are 20 wide and lie 20 apart, so their edges just meet, which does not count as
        // overlap.
        Assert.False(UIManager.rectOverlaps(inner.rectTransform, other.rectTransform));
        other.rectTransform.anchoredPosition = new(29f, 0f);
        other.rectTransform.pivot = Vector2.one;
        Assert.True(UIManager.rectOverlaps(inner.rectTransform, other.rectTransform));
    }

    [Fact]
    public void BrightnessBackgroundAndAmbientProbeCanBeSet()
    {
        UIManager.SetSceneBrightness(0.5f);
        Assert.Equal(0.5f, BrightnessData.brightness);
        UIManager.SetSceneBrightness(1f);
        UIManager.SetBackgroundGray(true, 0f, 0.6f, 0f);
        Assert.Equal((true, 0.6f), (CutinAsset.enable, CutinAsset.VeilAlpha));
        UIManager.SetBackgroundGray(false, 0f, 0f, 0f);

        SphericalHarmonics previousProbe = SceneLighting.ambientProbe;
        UIManager.SetAmbientProbe(1f, 2f, 3f);
        Assert.Equal(new Vector3(1f, 2f, 3f), UIManager.GetAmbientProbe());
        // Only the coefficients that hold the plain colour may change; the others of the probe
        // keep their values.
        Assert.Equal(previousProbe[1, 4], SceneLighting.ambientProbe[1, 4]);
        SceneLighting.ambientProbe = previousProbe;
    }

    /// <summary>
    /// The main camera uses the volumes of one layer and a portrait camera those of another. The portrait volume was created
    /// first.
    /// </summary>
    [Fact]
    public void GaussianBlurAppliesOnlyToMainCamera()
    {
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>().volumeLayerMask = 1 << 9;
        UIManager.SetGaussianBlur(true);
        // Without any volume there is nothing to blur, and the call has to cope with that.
        Assert.False(IsBlurred(1 << 9));
        Volume portraitVolume = new SceneObject("Portrait") { layer = 5 }.AddComponent<Volume>();
        Volume sceneVolume = new SceneObject("Look") { layer = 9 }.AddComponent<Volume>();
        sceneVolume.profile.Add<GaussBlur>().blurSpreadSize.Override(7f);
        UIManager.SetGaussianBlur(true);
        Assert.True(IsBlurred(1 << 9));
        // This reads the stack as the IsBlurred call above left it, so it must come before the
        // next one. The spread set in the profile survives switching the blur on.
        Assert.Equal(7f, VolumeManager.stack.GetComponent<GaussBlur>().blurSpreadSize.value);
        Assert.False(IsBlurred(1 << 5));
        Camera portraitCamera = new SceneObject("Eye of a portrait").AddComponent<Camera>();
        portraitCamera.targetTexture = new RenderTexture(8, 8, 0);
        Assert.False(IsBlurred(1 << 9, portraitCamera));
        camera.targetTexture = portraitCamera.targetTexture;
        // The main camera stays blurred when it draws into a texture, so the target texture is not
        // what excludes the portrait camera.
        Assert.True(IsBlurred(1 << 9, camera));
        Assert.Empty(portraitVolume.profile.components);
        // Switching off must also reach a disabled volume, or the blur would return once the
        // volume is enabled again.
        sceneVolume.enabled = false;
        UIManager.SetGaussianBlur(false);
        sceneVolume.enabled = true;
        Assert.False(IsBlurred(1 << 9));

        static bool IsBlurred(int layers, Camera? camera = null)
        {
            // The stack is shared and holds only the latest evaluation, so it is updated for the
            // given layers and camera before each reading.
            VolumeManager.Update(null, layers, camera);
            return VolumeManager.stack.GetComponent<GaussBlur>().IsActive();
        }
    }

    [Fact]
    public void CombatCameraIsCreatedAndReleased()
    {
        UIManager.SetDefaultCamera(1f, 2f, 3f, 90f, 0f, 0f, 0f, 0f, 0f, 0f);
        CombatCameraHelper helper = camera.GetComponent<CombatCameraHelper>()!;
        Assert.Equal(new Vector3(1f, 2f, 3f), helper.defaultCameraPosition);
        // A pitch of 90 degrees turns the forward axis straight down.
        AssertNear(Vector3.down, helper.defaultCameraRotation * Vector3.forward);
        UIManager.SetCombatCameraEnable(false);
        UIManager.SetCombatCameraEnable(true);
        // Enabling twice must leave a single mode on the stack, so that one disabling call empties
        // it.
        UIManager.SetCombatCameraEnable(true);
        CameraManager manager = camera.GetComponent<CameraManager>()!;
        Assert.Equal("Cinemachine", Assert.Single(manager.cameraModeStack).modeName);
        UIManager.SetCombatCameraEnable(false);
        Assert.Empty(manager.cameraModeStack);
        // The object is fetched before clearing, because the helper that gives access to it is
        // destroyed as well. Clearing a second time must do no harm.
        SceneObject defaultCamera = helper.GetDefaultCameraObject()!;
        UIManager.ClearResourceOnExitCombat();
        UIManager.ClearResourceOnExitCombat();
        Assert.Equal((false, false), (defaultCamera.Exists(), helper.Exists()));
    }
}
