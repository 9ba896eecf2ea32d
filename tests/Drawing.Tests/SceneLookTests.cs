using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class SceneLookTests : EngineTest
{
    /// <summary>
    /// If several scenes are loaded, the most recently loaded scene determines the lighting until it is unloaded.
    /// </summary>
    [Fact]
    public void LastLoadedSceneDeterminesLighting()
    {
        SceneObject village = AddSceneLighting(Color.green);
        SceneObject hall = AddSceneLighting(Color.red);
        SceneObject yard = AddSceneLighting(Color.blue);
        Assert.Equal(Color.blue, SceneLighting.ambientLight);
        hall.SetActive(false);
        Assert.Equal(Color.blue, SceneLighting.ambientLight);
        Engine.Object.DestroyImmediate(yard);
        Assert.Equal(Color.green, SceneLighting.ambientLight);
        village.SetActive(false);
        Assert.Equal(Color.green, SceneLighting.ambientLight);
    }

    /// <summary>A scene without lighting settings must look the same whichever scene was loaded before.</summary>
    [Fact]
    public void LightingIsResetAfterSceneUnload()
    {
        SceneObject village = AddSceneLighting(Color.green);
        village.GetComponent<SceneLook>()!.skybox = SceneLighting.skybox = new(Shader.Find("Sky/Cube")!);
        Engine.Object.DestroyImmediate(village);
        Assert.Equal((null, SceneLighting.DefaultSky), (SceneLighting.skybox, SceneLighting.ambientLight));
    }

    public override void Dispose()
    {
        base.Dispose();
        SceneLighting.ambientLight = SceneLighting.DefaultSky;
    }

    static SceneObject AddSceneLighting(Color sky)
    {
        var scene = new SceneObject("Look", active: false);
        scene.AddComponent<SceneLook>().ambientSky = sky;
        scene.SetActive(true);
        return scene;
    }
}
