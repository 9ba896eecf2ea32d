using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.Materials;

public class CustomLightTests : EngineTest
{
    readonly SceneObject character;
    readonly Renderer body;
    readonly Camera camera;

    public CustomLightTests()
    {
        character = new("Figure");
        character.transform.position = new(0f, 0f, 10f);
        body = new SceneObject("Body").AddComponent<MeshRenderer>();
        body.transform.SetParent(character.transform, worldPositionStays: false);
        body.sharedMaterial = new(Shader.Find("Objects/Figure")!);
        camera = new SceneObject("Camera").AddComponent<Camera>();
        camera.tag = "MainCamera";
    }

    (bool IsEnabled, Vector3 Position, Vector3 Direction) CurrentLight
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
        head.SetParent(character.transform, worldPositionStays: false);
        head.localPosition = Vector3.up;
    }

    [Fact]
    public void MaterialHelperLightFollowsCamera()
    {
        MaterialHelper materialHelper = character.AddComponent<MaterialHelper>();
        Assert.False(CurrentLight.IsEnabled);
        AddHead();
        materialHelper.InitCustomSpotLight();
        Assert.Equal((true, new(0f, 1f, 8f), Vector3.forward), CurrentLight);
        materialHelper.SetSpotLightPositionAndDirection(new(0f, 0f, 3f), 4f);
        Assert.Equal((true, new(0f, 0f, 6f), Vector3.forward), CurrentLight);
        camera.enabled = false;
        Assert.False(CurrentLight.IsEnabled);
    }

    [Fact]
    public void CustomLightIsOffUntilInitialized()
    {
        CustomLightHelper light = character.AddComponent<CustomLightHelper>();
        light.SetSpotLightPositionAndDirection(new(0f, 0f, 3f), 4f);
        Assert.Equal((false, Vector3.zero, Vector3.zero), CurrentLight);
        light.InitCustomSpotLight();
        Assert.Equal((true, new(0f, 0f, 6f), Vector3.forward), CurrentLight);
        light.SetSpotLightPositionAndDirection(Vector3.zero, 4f);
        Assert.Equal((true, character.transform.position, Vector3.zero), CurrentLight);
        AddHead();
        light.useCustomSpot = false;
        light.InitCustomSpotLight();
        Assert.Equal((true, new(0f, 1f, 8f), Vector3.forward), CurrentLight);
        Engine.Object.DestroyImmediate(body);
        Frame.Run(0.0);
    }

    [Fact]
    public void LightOfCopyFollowsCopy()
    {
        AddHead();
        character.AddComponent<CustomLightHelper>().InitCustomSpotLight();
        SceneObject copy = Engine.Object.Instantiate(character);
        copy.transform.position = Vector3.zero;
        Assert.Equal(new(0f, 1f, 8f), CurrentLight.Position);
        Material copiedMaterial = copy.GetComponentInChildren<Renderer>()!.material!;
        Assert.Equal(new(0f, 1f, -2f), (Vector3)copiedMaterial.GetVector("_CustomLightPosition"));
    }
}
