/*
 * Tests how volumes blend into the settings that rendering reads, and how parameters and profiles
 * store their values. Most tests create volumes with AddVolume, call Update and read the result
 * from the manager's stack. That stack is shared static state, so a change to a volume becomes
 * visible only after the next Update. The component objects in the stack survive updates, which
 * lets tests fetch one once and read it again later. The remaining tests check parameters and
 * profiles directly, without blending.
 */
using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class VolumeTests : EngineTest
{
    /// <summary>
    /// Update passes 1 &lt;&lt; 5 as its layer mask, so volumes on other layers are left out of the
    /// blend.
    /// </summary>
    const int Layer = 5;

    static VolumeStack Stack => VolumeManager.stack;

    static Volume AddVolume(float vignette, float priority = 0f, float weight = 1f)
    {
        Volume volume = new SceneObject("Volume") { layer = Layer }.AddComponent<Volume>();
        volume.priority = priority;
        volume.weight = weight;
        // Override sets the value and marks it as overridden. Assigning only the value would leave
        // the stack at its default.
        volume.profile.Add<Vignette>().intensity.Override(vignette);
        return volume;
    }

    /// <summary>
    /// Without a trigger there is no position to measure from, so only the test of local volumes
    /// passes one. The camera matters for the dirty state of the stack.
    /// </summary>
    static void Update(Transform? trigger = null, Camera? camera = null) => VolumeManager.Update(trigger, 1 << Layer, camera);

    [Fact]
    public void OverridesBlendByPriorityAndWeight()
    {
        // The volume with the higher priority is created first, so the order of creation cannot
        // produce the expected result. Priority 1 sets 0.4, then priority 2 moves halfway to 0.8:
        // 0.4 + 0.5 * (0.8 - 0.4) = 0.6.
        AddVolume(0.8f, priority: 2f, weight: 0.5f);
        Volume first = AddVolume(0.4f, priority: 1f);
        // This value is set without an override, so the default of 0.2 must remain.
        first.profile.Get<Vignette>()!.smoothness.value = 0.9f;
        AddVolume(1f, priority: 3f).sceneObject.layer = Layer + 1;
        Update();
        Vignette result = Stack.GetComponent<Vignette>();
        Assert.Equal(0.6f, result.intensity.value, 5);
        Assert.Equal(0.2f, result.smoothness.value);
        Assert.Equal(0f, Stack.GetComponent<ChromaticAberration>().intensity.value);

        // Without the first volume the blend starts from the default of 0, and half of 0.8 gives
        // 0.4.
        first.enabled = false;
        Update();
        Assert.Equal(0.4f, result.intensity.value, 5);
    }

    /// <summary>The weight lets an effect fade in and out together with the volume that enables it.</summary>
    [Fact]
    public void BoolParameterStoresBlendedWeight()
    {
        AddVolume(0f).profile.Get<Vignette>()!.rounded.Override(true);
        Volume disablingVolume = AddVolume(0f, priority: 1f, weight: 0.25f);
        disablingVolume.profile.Get<Vignette>()!.rounded.Override(false);
        BoolParameter rounded = Stack.GetComponent<Vignette>().rounded;
        Update();
        // The value comes from the last volume, while the factor blends true as 1 and false as 0:
        // 1 + 0.25 * (0 - 1) = 0.75.
        Assert.Equal((false, 0.75f), (rounded.value, rounded.blendFactor));
        disablingVolume.enabled = false;
        Update();
        Assert.Equal((true, 1f), (rounded.value, rounded.blendFactor));
    }

    [Theory]
    [InlineData(1f)]
    [InlineData(0.5f)]
    public void InfiniteValueDoesNotAffectBlending(float weight)
    {
        // Interpolating from negative infinity would give NaN or infinity. The finite value must
        // replace it completely, even at a weight of 0.5, where a normal blend from 0 would give
        // 0.75.
        foreach (float exposure in new[] { float.NegativeInfinity, 1.5f })
        {
            Volume volume = AddVolume(0f);
            volume.weight = weight;
            volume.profile.Add<ColorAdjustments>().postExposure.Override(exposure);
        }
        Update();
        Assert.Equal(1.5f, Stack.GetComponent<ColorAdjustments>().postExposure.value);
    }

    [Fact]
    public void NullComponentsAndParametersAreIgnored()
    {
        Volume volume = AddVolume(0.4f);
        // Updates once with the valid profile, so that the next update has to cope with a
        // component list that was replaced in between.
        Update();
        var vignette = new Vignette { smoothness = null! };
        vignette.intensity.Override(0.7f);
        ColorCurves curves = new();
        curves.master.Override(null!);
        // The null entry comes first and the vignette also has a null parameter, yet its intensity
        // must still reach the stack.
        volume.profile.components = [null!, vignette, curves];
        Update();
        Assert.Equal(0.7f, Stack.GetComponent<Vignette>().intensity.value, 5);
    }

    [Fact]
    public void ReplacedParameterIsApplied()
    {
        Vignette vignette = AddVolume(0.4f).profile.Get<Vignette>()!;
        Update();
        // Replaces the parameter object instead of its value, so an update that kept using the
        // earlier object would still give 0.4.
        vignette.intensity = new(0.7f, 0f, 1f, overrideState: true);
        Update();
        Assert.Equal(0.7f, Stack.GetComponent<Vignette>().intensity.value, 5);
        // A missing parameter counts as not overridden, and the intensity returns to its default
        // of 0.
        vignette.intensity = null!;
        Update();
        Assert.Equal(0f, Stack.GetComponent<Vignette>().intensity.value);
    }

    [Theory]
    [InlineData(0f, 1f)]
    [InlineData(2f, 1f)]
    [InlineData(3f, 0.5f)]
    [InlineData(4f, 0f)]
    public void LocalVolumeFadesWithDistance(float distance, float expected)
    {
        Volume volume = AddVolume(1f);
        volume.isGlobal = false;
        volume.blendDistance = 2f;
        // The box is 4 wide around x = 10, so it ends 2 from the center. At a distance of 3 the
        // trigger is 1 outside, half of the blend distance, which gives 0.5. At 4 the effect is
        // gone.
        volume.transform.localScale = new(4f, 1f, 1f);
        volume.transform.position = new(10f, 0f, 0f);
        Transform trigger = new SceneObject("Trigger").transform;
        trigger.position = new(10f + distance, 0f, 0f);
        Update(trigger);
        Assert.Equal(expected, Stack.GetComponent<Vignette>().intensity.value, 5);

        // A scale of zero shrinks the box to a point. The trigger is 5 away, beyond the blend
        // distance, and the result must be 0 rather than NaN.
        volume.transform.localScale = Vector3.zero;
        trigger.position = new(15f, 0f, 0f);
        Update(trigger);
        Assert.Equal(0f, Stack.GetComponent<Vignette>().intensity.value);
    }

    [Fact]
    public void StackIsDirtyOnlyAfterChanges()
    {
        Volume volume = AddVolume(0.5f);
        Camera first = new SceneObject("One").AddComponent<Camera>();
        Camera second = new SceneObject("Other").AddComponent<Camera>();
        bool IsDirty(Camera camera)
        {
            Update(null, camera);
            return Stack.Dirty;
        }
        // The cameras share one stack, so switching between them makes it dirty although no volume
        // has changed. Repeating the same camera does not.
        Assert.True(IsDirty(first));
        Assert.False(IsDirty(first));
        Assert.True(IsDirty(second));
        Assert.True(IsDirty(first));
        // Assigns the value that is already there. Dirtiness depends on the content, not on the
        // assignment.
        volume.profile.Get<Vignette>()!.intensity.value = 0.5f;
        Assert.False(IsDirty(first));
        volume.profile.Get<Vignette>()!.intensity.value = 0.6f;
        Assert.True(IsDirty(first));
        volume.weight = 0.5f;
        Assert.True(IsDirty(first));
        Assert.False(IsDirty(first));
        volume.profile.Add<Bloom>();
        Assert.True(IsDirty(first));
    }

    [Fact]
    public void RepeatedUpdateAllocatesNoMemory()
    {
        AddVolume(0.5f);
        Camera first = new SceneObject("One").AddComponent<Camera>();
        Camera second = new SceneObject("Other").AddComponent<Camera>();
        // The warm-up alternates between the cameras just as the measured calls do, so that
        // one-time allocations are over before counting starts.
        for (int i = 0; i < 40; i++)
            Update(null, i % 2 == 0 ? first : second);
        long initialBytes = GC.GetAllocatedBytesForCurrentThread();
        Update(null, first);
        Update(null, second);
        Assert.Equal(0, GC.GetAllocatedBytesForCurrentThread() - initialBytes);
    }

    [Fact]
    public void ParameterClampsAllButInitialValue()
    {
        // The constructor keeps 20 although the maximum is 10. The setter clamps, and the object
        // initializer below uses the setter too, so -3 becomes 0.5.
        var clamped = new ClampedFloatParameter(20f, 0f, 10f);
        Assert.Equal(20f, clamped.value);
        clamped.value = 15f;
        Assert.Equal(10f, clamped.value);
        var minimum = new MinFloatParameter(1f, 0.5f) { value = -3f };
        Assert.Equal(0.5f, minimum.value);
    }

    /// <summary>A NaN in the settings would turn the whole image black.</summary>
    [Fact]
    public void NaNValuesAreRejected()
    {
        // The initializer assigns NaN after construction. The setter refuses it, so the
        // constructor's value remains, and each refusal reports one problem.
        var floatParameter = new ClampedFloatParameter(2f, 0f, 10f) { value = float.NaN };
        var colorParameter = new ColorParameter(Color.red) { value = new(1f, 1f, float.NaN) };
        Assert.Equal((2f, Color.red), (floatParameter.value, colorParameter.value));
        Assert.Equal(2, TakeProblems().Length);
    }

    [Fact]
    public void ProfileIsCopyOfSharedProfile()
    {
        var shared = new VolumeProfile();
        shared.Add<Vignette>(overrides: true).intensity.value = 0.3f;
        Volume volume = new SceneObject("Volume").AddComponent<Volume>();
        volume.sharedProfile = shared;
        // Reading profile creates the volume's own copy of the shared profile. Overrides and
        // values match at first, and later changes to the copy leave the shared one alone.
        Vignette copy = volume.profile.Get<Vignette>()!;
        Assert.True(copy.intensity.overrideState);
        Assert.Equal(shared.Get<Vignette>()!.GetValueHash(), copy.GetValueHash());
        copy.intensity.value = 0.9f;
        Assert.Equal(0.3f, shared.Get<Vignette>()!.intensity.value);
        Assert.NotEqual(shared.Get<Vignette>()!.GetValueHash(), copy.GetValueHash());
    }

    /// <summary>A copy of a volume without a shared profile must have its own profile. Scripts create such volumes.</summary>
    [Fact]
    public void CopiedVolumeHasSeparateProfile()
    {
        Volume volume = AddVolume(0.8f);
        Volume copy = Engine.Object.Instantiate(volume);
        Engine.Object.Destroy(volume.sceneObject);
        copy.profile.Get<Vignette>()!.smoothness.Override(0.9f);
        Assert.False(volume.profile.Get<Vignette>()!.smoothness.overrideState);
        // Running a frame completes the destruction of the original, so the 0.8 in the stack can
        // only come from the copy.
        Frame.Run();
        Update();
        Assert.Equal(0.8f, Stack.GetComponent<Vignette>().intensity.value);
    }

    [Fact]
    public void ProfileRoundTripsOverrides()
    {
        var profile = new VolumeProfile { name = "profile" };
        Bloom bloom = profile.Add<Bloom>();
        bloom.intensity.Override(0f);
        bloom.mode.Override(BloomMode.EnhancedBloom);
        // Sets a value without an override. The file must preserve this difference from intensity,
        // which is overridden with 0.
        bloom.scatter.value = 0.3f;
        // The curve falls from 1 to 0, so evaluating it at 0 must give 1, whereas a rising curve
        // would give 0.
        profile.Add<ColorCurves>().red.Override(new(new AnimationCurve(new(0f, 1f), new(1f, 0f))));
        profile.Get<ColorCurves>()!.hueVsHue.Override(TextureCurve.Straight());
        byte[] file = StoredFile.Write(profile);
        var loaded = (VolumeProfile)AssetFormats.Load("profile.json", file, typeof(VolumeProfile))!;
        Assert.Equal(file, StoredFile.Write(loaded));
        Bloom loadedBloom = loaded.Get<Bloom>()!;
        Assert.Equal(bloom.GetValueHash(), loadedBloom.GetValueHash());
        Assert.True(loadedBloom.intensity.overrideState);
        Assert.False(loadedBloom.scatter.overrideState);
        Assert.Equal(1f, loaded.Get<ColorCurves>()!.red.value.Evaluate(0f), 3);
        Assert.Equal(0f, loaded.Get<ColorCurves>()!.hueVsHue.value.Evaluate(0f), 3);
    }

    [Fact]
    public void InvalidProfileEntriesAreSkipped()
    {
        Volume volume = new SceneObject("Volume") { layer = Layer }.AddComponent<Volume>();
        volume.sharedProfile = (VolumeProfile?)
            AssetFormats.Load(
                "slips.json",
                """
                { "Engine.Rendering.VolumeProfile": { "components": [
                  { "Engine.Rendering.Blom": {} },
                  { "Engine.Rendering.Vignette": { "intensity": 5, "smoothness": 0.5 } }
                ] } }
                """u8.ToArray(),
                typeof(VolumeProfile)
            );
        // The misspelled type is skipped and reported by name, but the entry after it still loads.
        // Its intensity of 5 is clamped to 1, and plain numbers in the file count as overrides.
        Assert.Contains("Engine.Rendering.Blom", TakeProblem());
        Update();
        Vignette result = Stack.GetComponent<Vignette>();
        Assert.Equal((1f, 0.5f), (result.intensity.value, result.smoothness.value));
    }

    [Fact]
    public void CurvesAreInterpolatedBySamples()
    {
        Volume volume = AddVolume(0f, weight: 0.5f);
        volume.profile.Add<ColorCurves>().master.Override(TextureCurve.Flat(1f));
        Update();
        TextureCurve blended = Stack.GetComponent<ColorCurves>().master.value;
        // The default curve is a straight line from 0 to 1. Halfway to a flat 1, it gives (0 + 1)
        // / 2 = 0.5 at the start and (0.5 + 1) / 2 = 0.75 in the middle.
        Assert.Equal(0.5f, blended.Evaluate(0f), 3);
        Assert.Equal(0.75f, blended.Evaluate(0.5f), 2);
        // The curve fetched earlier must return to the default, so blending may not leave its
        // samples changed.
        volume.enabled = false;
        Update();
        Assert.Equal(0f, blended.Evaluate(0f), 3);
    }
}
