/*
 * Checks three helpers attached to effects: one shows parts according to the effect level, one
 * hides an effect depending on the active render pipeline, and one ties an object to a target.
 * Each test builds its own objects, with CreateChild where a hierarchy matters, and where settings
 * or bindings are involved, it also checks a copy made with Instantiate.
 */
using Engine;
using Engine.Rendering;
using EngineTests;
using NimbraRenderer;
using VoskEngine;

namespace GameTests.Effects;

/// <summary>Tests components that are attached to effects.</summary>
public sealed class EffectComponentTests : EngineTest
{
    /// <param name="isVisible">Whether the part is visible. The setting for high also applies to ultra.</param>
    [Theory]
    [InlineData(EffectLevels.Low, false)]
    [InlineData(EffectLevels.Medium, true)]
    [InlineData(EffectLevels.High, false)]
    [InlineData(EffectLevels.Ultra, false)]
    [InlineData((EffectLevels)4, true)]
    public void EffectPartsAreShownAtTheirLevels(EffectLevels level, bool isVisible)
    {
        // Effects are usually children of a character.
        SceneObject effect = CreateChild(new SceneObject("Hero").transform, "Effect");
        // The part lies at "Fire/Glow" seen from the effect. Paths are relative to the object with
        // the EffectLevel component, so "Hero" and "Effect" are not part of them.
        SceneObject part = CreateChild(CreateChild(effect.transform, "Fire").transform, "Glow");
        part.AddComponent<ParticleSystem>().emission.bursts = [new(0f, 1)];
        EffectLevel levels = effect.AddComponent<EffectLevel>();
        levels.SetEffectLevelData("Fire/Glow", high: false, medium: true, low: false, ultra: true);
        // No child has this path. Later calls must pass over the entry without an exception.
        levels.SetEffectLevelData("Gone", false, false, false, false);
        levels.Play(level);
        Assert.Equal(isVisible, part.GetComponent<ParticleSystem>()!.isPlaying);
        // Starts a part by its name alone, so it must emit even at levels that hide it.
        levels.Play("Glow");
        Assert.True(part.GetComponent<ParticleSystem>()!.isEmitting);

        // A copy keeps the settings.
        SceneObject copy = Engine.Object.Instantiate(effect);
        copy.GetComponent<EffectLevel>()!.SetEffectLevel(level);
        Assert.Equal(isVisible, copy.transform.Find("Fire/Glow")!.sceneObject.activeSelf);
        // Setting the same path again must replace the earlier entry, so the part is now visible
        // at every level tested.
        levels.SetEffectLevelData("Fire/Glow", true, true, true, true);
        levels.SetEffectLevel(level);
        Assert.True(part.activeSelf);
    }

    [Theory]
    [InlineData("NBRPRenderPipelineAsset_Low", false)]
    [InlineData("NBRPRenderPipelineAsset_Mideum", false)]
    [InlineData("NBRPRenderPipelineAsset_High", true)]
    public void HiderHidesEffectBelowHighQuality(string pipeline, bool isShown)
    {
        // The pipeline is a global setting, so it is saved here and put back in the finally block
        // even if the assertion fails. Otherwise later tests would run with it.
        var previousPipeline = GraphicsSettings.renderPipelineAsset;
        GraphicsSettings.renderPipelineAsset = new NimbraRenderPipelineAsset { name = pipeline };
        try
        {
            var effect = new SceneObject("Effect");
            effect.AddComponent<EffectHider>();
            Frame.Run(0.0);
            Assert.Equal(isShown, effect.activeSelf);
        }
        finally
        {
            GraphicsSettings.renderPipelineAsset = previousPipeline;
        }
    }

    [Fact]
    public void BoundObjectFollowsSelectedTransformParts()
    {
        new SceneObject("Camera") { tag = "MainCamera" }
            .AddComponent<Camera>()
            .transform.eulerAngles = new(45f, 90f, 0f);
        Transform target = new SceneObject("Target").transform;
        target.SetPositionAndRotation(new(1f, 2f, 3f), Quaternion.Euler(0f, 90f, 0f));
        target.localScale = new(2f, 2f, 2f);
        PositionBindHelper bound = new SceneObject("Bound").AddComponent<PositionBindHelper>();
        // Takes over position and scale once. The target moves before the next frame, yet the
        // bound object must stay at (1, 2, 3).
        bound.SetBindData(target, (int)BindType.CurTransform);
        target.position = Vector3.zero;
        Frame.Run(0.0);
        AssertNear(new(1f, 2f, 3f), bound.transform.position);
        AssertNear(new(2f, 2f, 2f), bound.transform.localScale);
        bound.SetBindData(target, (int)BindType.LookAtCamera);
        AssertNear(Vector3.zero, bound.transform.position);
        // The camera looks along positive x, tilted down by 45 degrees. The bound object faces the
        // opposite way, and the tilt is left out, so the result is exactly left.
        AssertNear(Vector3.left, bound.transform.forward);
        // A copy follows the target, too.
        Transform copy = Engine.Object.Instantiate(bound.transform);
        target.position = Vector3.up;
        Frame.Run(0.0);
        AssertNear(Vector3.up, copy.position);
        // With the target gone, the next frame must run without an exception and leave the
        // direction as it was.
        Engine.Object.Destroy(target.sceneObject);
        Frame.Run(0.0);
        AssertNear(Vector3.left, bound.transform.forward);
    }

    static SceneObject CreateChild(Transform parent, string name)
    {
        var child = new SceneObject(name);
        child.transform.SetParent(parent);
        return child;
    }
}
