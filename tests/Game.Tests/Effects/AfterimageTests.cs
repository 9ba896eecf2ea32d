/*
 * Checks the life of afterimages: a single item stays opaque for a delay, then fades and destroys
 * its material, and the component that creates them copes with a destroyed character and switches
 * itself off without a mesh. Time is passed in by hand or advanced with Frame.Run.
 */
using Engine;
using EngineTests;
using EngineTests.Rendering;
using VoskEngine;

namespace GameTests.Effects;

public sealed class AfterimageTests : EngineTest
{
    [Fact]
    public void AfterimageFadesAfterDelay()
    {
        var material = new Material(Shader.Find("Effects/Afterimage")!);
        var item = new AfterImageEffectItem(new Mesh(), Matrix4x4.identity, material);
        // After 0.45 s the delay of 0.5 s is not over. At 0.65 s, 0.15 s of fading at 1 / 0.3 per
        // second leaves 0.5. At 0.85 s the fade is complete, so Update returns false.
        Assert.True(item.Update(0.45f, 0.5f, 1f / 0.3f));
        Assert.Equal(1f, item.alpha);
        Assert.True(item.Update(0.2f, 0.5f, 1f / 0.3f));
        Assert.Equal(0.5f, material.GetFloat("_Opacity"), 1e-3f);
        Assert.False(item.Update(0.2f, 0.5f, 1f / 0.3f));
        Assert.False(material.Exists());
    }

    [Fact]
    public void AfterimagesEndWithCharacter()
    {
        var character = new SceneObject("Figure");
        character.AddComponent<SkinnedMeshRenderer>().sharedMesh = Shapes.Quad;
        AfterimagerEffect effect = character.AddComponent<AfterimagerEffect>();
        effect.effectMaterial = new(Shader.Find("Effects/Afterimage")!);
        effect.enableEffect = true;
        for (int i = 0; i < 5; i++)
            Frame.Run(0.1);
        Assert.True(effect.enabled);
        Engine.Object.DestroyImmediate(character);

        AfterimagerEffect effectWithoutMesh = new SceneObject("Empty").AddComponent<AfterimagerEffect>();
        Frame.Run(0.1);
        Assert.False(effectWithoutMesh.enabled);
    }
}
