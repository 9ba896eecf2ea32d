using Engine;
using Engine.Rendering;
using NimbraRenderer;
using PipelineTests;
using VoskEngine;

namespace GameTests.Materials;

public class LampPictureTests : PipelineTest
{
    /// <summary>The forward and the deferred renderer both support the light.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void ALampOfItsOwnLightsOneFigure(int way)
    {
        asset.m_RendererConfigArray = [config, CopyOf("pipeline/Deferred.json")];
        Camera camera = AddCamera(default, Vector3.forward);
        camera.tag = "MainCamera";
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderConfigIndex = way;
        SceneSetting setting = AddVolume<SceneSetting>();
        setting.isActive.value = true;
        setting.customSpotRangeActor.value = 10f;
        SceneObject[] figures = [AddFigure(-1f), AddFigure(1f)];
        float[] before = Shown();
        CustomLightHelper lamp = figures[1].AddComponent<CustomLightHelper>();
        lamp.SetSpotLightPositionAndDirection(Vector3.forward, 3f);
        lamp.InitCustomSpotLight();
        float[] after = Shown();
        Assert.Equal(before[0], after[0], 0.01f);
        Assert.True(after[1] > before[1] + 0.2f, $"brightness changed from {before[1]} to {after[1]}");
    }

    static SceneObject AddFigure(float x)
    {
        SceneObject figure = AddBox(new(x, 0f, 5f), Vector3.one, Color.white);
        figure.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Figure")!) { color = new(0.3f, 0.3f, 0.3f) };
        return figure;
    }

    static float[] Shown()
    {
        RenderFrame();
        return [PixelOf(Device.Screen, Width * 3 / 10, Height / 2).g, PixelOf(Device.Screen, Width * 7 / 10, Height / 2).g];
    }
}
