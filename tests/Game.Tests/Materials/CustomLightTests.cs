using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.Materials;

public class CustomLightTests : EngineTest
{
    readonly SceneObject figure;
    readonly Renderer body;
    readonly Camera camera;

    public CustomLightTests()
    {
        figure = new("Figure");
        figure.transform.position = new(0f, 0f, 10f);
        body = new SceneObject("Body").AddComponent<MeshRenderer>();
        body.transform.SetParent(figure.transform, worldPositionStays: false);
        body.sharedMaterial = new(Shader.Find("Objects/Figure")!);
        camera = new SceneObject("Camera").AddComponent<Camera>();
        camera.tag = "MainCamera";
    }

    (bool on, Vector3 place, Vector3 way) Light
    {
        get
        {
            Frame.Run(0.0);
            Material material = body.material!;
            return (
                material.IsKeywordEnabled("USE_ADD_CUSTOM_LIGHT"),
                material.GetVector("_CustomLightPosition"),
                material.GetVector("_CustomLightDirection")
            );
        }
    }

    void AddHead()
    {
        Transform head = new SceneObject("fx_head").transform;
        head.SetParent(figure.transform, worldPositionStays: false);
        head.localPosition = Vector3.up;
    }

    [Fact]
    public void TheLampOfAHelperFollowsTheCamera()
    {
        MaterialHelper looks = figure.AddComponent<MaterialHelper>();
        Assert.False(Light.on);
        AddHead();
        looks.InitCustomSpotLight();
        Assert.Equal((true, new(0f, 1f, 8f), Vector3.forward), Light);
        looks.SetSpotLightPositionAndDirection(new(0f, 0f, 3f), 4f);
        Assert.Equal((true, new(0f, 0f, 6f), Vector3.forward), Light);
        camera.enabled = false;
        Assert.False(Light.on);
    }

    [Fact]
    public void TheLampAloneWaitsUntilItIsSwitchedOn()
    {
        CustomLightHelper lamp = figure.AddComponent<CustomLightHelper>();
        lamp.SetSpotLightPositionAndDirection(new(0f, 0f, 3f), 4f);
        Assert.Equal((false, Vector3.zero, Vector3.zero), Light);
        lamp.InitCustomSpotLight();
        Assert.Equal((true, new(0f, 0f, 6f), Vector3.forward), Light);
        lamp.SetSpotLightPositionAndDirection(Vector3.zero, 4f);
        Assert.Equal((true, figure.transform.position, Vector3.zero), Light);
        AddHead();
        lamp.useCustomSpot = false;
        lamp.InitCustomSpotLight();
        Assert.Equal((true, new(0f, 1f, 8f), Vector3.forward), Light);
        Engine.Object.DestroyImmediate(body);
        Frame.Run(0.0);
    }

    [Fact]
    public void TheLampOfACopyGoesWithTheCopy()
    {
        AddHead();
        figure.AddComponent<CustomLightHelper>().InitCustomSpotLight();
        SceneObject copy = Engine.Object.Instantiate(figure);
        copy.transform.position = Vector3.zero;
        Assert.Equal(new(0f, 1f, 8f), Light.place);
        Material own = copy.GetComponentInChildren<Renderer>()!.material!;
        Assert.Equal(new(0f, 1f, -2f), (Vector3)own.GetVector("_CustomLightPosition"));
    }
}
