using Engine;
using Engine.Rendering;
using NimbraRenderer;
using PipelineTests;
using VoskEngine;

namespace GameTests.Materials;

public class CustomLightImageTests : PipelineTest
{
    /// <summary>The forward and the deferred renderer both support the light.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void CustomLightAffectsOnlyItsCharacter(int rendererIndex)
    {
        asset.m_RendererConfigArray = [config, CopyConfiguration("pipeline/Deferred.json")];
        Camera camera = AddCamera(default, Vector3.forward);
        camera.tag = "MainCamera";
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderConfigIndex = rendererIndex;
        SceneSetting setting = AddVolume<SceneSetting>();
        setting.isActive.value = true;
        setting.customSpotRangeActor.value = 10f;
        SceneObject[] characters = [AddCharacter(-1f), AddCharacter(1f)];
        float[] before = MeasureBrightness();
        CustomLightHelper light = characters[1].AddComponent<CustomLightHelper>();
        light.SetSpotLightPositionAndDirection(Vector3.forward, 3f);
        light.InitCustomSpotLight();
        float[] after = MeasureBrightness();
        Assert.Equal(before[0], after[0], 0.01f);
        Assert.True(after[1] > before[1] + 0.2f, $"brightness changed from {before[1]} to {after[1]}");
    }

    static SceneObject AddCharacter(float x)
    {
        SceneObject character = AddBox(new(x, 0f, 5f), Vector3.one, Color.white);
        character.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Figure")!)
        {
            color = new(0.3f, 0.3f, 0.3f),
        };
        return character;
    }

    static float[] MeasureBrightness()
    {
        RenderFrame();
        return [PixelOf(Device.Screen, Width * 3 / 10, Height / 2).g, PixelOf(Device.Screen, Width * 7 / 10, Height / 2).g];
    }
}
