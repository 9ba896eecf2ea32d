using Ambrix.AssetBundles;
using Engine;
using EngineTests;
using VoskEngine;

namespace GameTests.Materials;

public class MaterialHelperTests : EngineTest
{
    const string Ice = "looks/Ice.json";
    const string Fire = "looks/hot/Fire.json";
    const string Red = "looks/Red.texture";
    const string Blue = "looks/cold/Blue.texture";
    const string Missing = "looks/Missing.json";

    readonly PackedAssets assets;
    readonly SceneObject character;
    readonly Renderer body;
    readonly Renderer hat;
    readonly MaterialHelper helper;

    public MaterialHelperTests()
    {
        assets = new(CreateMaterialFile(Ice), CreateMaterialFile(Fire), CreateTextureFile(Red), CreateTextureFile(Blue));
        character = new("Figure");
        body = AddRenderer<SkinnedMeshRenderer>("Body", "Cloth", "Skin");
        hat = AddRenderer<MeshRenderer>("Hat", "Straw");
        helper = character.AddComponent<MaterialHelper>();
    }

    public override void Dispose()
    {
        try
        {
            base.Dispose();
        }
        finally
        {
            assets.Dispose();
        }
    }

    static (string, byte[]) CreateMaterialFile(string path) =>
        ("Assets/Package/" + path, """{"Engine.Material":{"shader":"shaders/Objects/Figure.shader"}}"""u8.ToArray());

    static (string, byte[]) CreateTextureFile(string path) => ("Assets/Package/" + path, StoredFile.Write(new Texture2D(1, 1)));

    T AddRenderer<T>(string name, params string[] materials)
        where T : Renderer
    {
        T renderer = new SceneObject(name).AddComponent<T>();
        renderer.transform.SetParent(character.transform);
        renderer.sharedMaterials =
        [
            .. materials.Select(material => new Material(Shader.Find("Objects/Figure")!) { name = material }),
        ];
        return renderer;
    }

    static string MaterialNames(Renderer renderer) =>
        string.Join(' ', renderer.sharedMaterials.Select(material => material!.name.Split(' ')[0]));

    void WaitForMaterials() => PackedAssets.RunUntil(() => helper.loadingMat.Count == 0);

    /// <summary>Completes a load immediately, before other loads that started earlier.</summary>
    static void CompleteLoad(string path, Type? type = null) =>
        AssetSystem.LoadAssetSync(path, type ?? typeof(Material)).Release();

    [Fact]
    public void ReplacementIsShownAfterLoadAndCanBeRemoved()
    {
        helper.AddMaterial(Fire, renderName: "Body");
        WaitForMaterials();
        helper.ReplaceMaterial(Ice);
        helper.SetMaterialParamFloat("_Smoothness", 0.9f);
        Assert.Equal("Cloth Skin Fire", MaterialNames(body));
        Assert.NotEqual(0.9f, body.materials[0]!.GetFloat("_Smoothness"));
        WaitForMaterials();
        Assert.Equal("Ice Ice Fire", MaterialNames(body));
        Assert.Equal("Ice", MaterialNames(hat));
        Assert.All(body.materials, material => Assert.Equal(0.9f, material!.GetFloat("_Smoothness")));

        helper.RemoveMaterial(Ice, "Hat");
        Assert.Equal("Straw", MaterialNames(hat));
        helper.RemoveMaterial(Ice);
        Assert.Equal("Cloth Skin Fire", MaterialNames(body));
        helper.RemoveMaterial(Fire);
        Assert.Equal("Cloth Skin", MaterialNames(body));
    }

    [Fact]
    public void LastReplacementIsShownWhateverLoadsFirst()
    {
        helper.ReplaceMaterial(Ice);
        helper.ReplaceMaterial(Ice);
        helper.ReplaceMaterial(Fire);
        CompleteLoad(Fire);
        Assert.Equal("Fire Fire", MaterialNames(body));
        WaitForMaterials();
        Assert.Equal("Fire Fire", MaterialNames(body));
        helper.RemoveMaterial(Ice);
        Assert.Equal("Fire Fire", MaterialNames(body));
        helper.RestoreMaterial();
        Assert.Equal("Cloth Skin", MaterialNames(body));
        helper.ReplaceMaterial(Fire);
        Assert.Equal("Fire Fire", MaterialNames(body));
    }

    [Fact]
    public void LastTextureIsShownWhateverLoadsFirst()
    {
        helper.ReplaceMaterial(Ice);
        WaitForMaterials();
        helper.SetMaterialTexture("_BaseMap", Red, Ice);
        helper.SetMaterialTexture("_BaseMap", Blue);
        CompleteLoad(Blue, typeof(Texture));
        WaitForMaterials();
        Assert.Equal("Blue", hat.material!.GetTexture("_BaseMap")!.name);
    }

    [Fact]
    public void SetTextureOverridesCopiedTexture()
    {
        hat.material!.SetTexture("_BaseMap", new Texture2D(1, 1));
        helper.InitOriginalMaterial();
        helper.ReplaceMaterial(Ice, isReplaceTex: true);
        helper.SetMaterialTexture("_BaseMap", Blue);
        helper.AddMaterial(Fire);
        CompleteLoad(Blue, typeof(Texture));
        CompleteLoad(Ice);
        WaitForMaterials();
        Assert.Equal("Blue", hat.material!.GetTexture("_BaseMap")!.name);
    }

    [Fact]
    public void RestoreCancelsPendingChanges()
    {
        helper.ReplaceMaterial(Ice);
        helper.AddMaterial(Fire);
        helper.SetMaterialParamFloat("_Smoothness", 0.9f);
        helper.SetMaterialTexture("_BaseMap", Red);
        helper.RestoreMaterial();
        WaitForMaterials();
        Assert.Equal("Cloth Skin", MaterialNames(body));
        Assert.NotEqual(0.9f, body.material!.GetFloat("_Smoothness"));
        Assert.Null(body.material.GetTexture("_BaseMap"));
        helper.ReplaceMaterial(Ice, renderName: "Body");
        helper.ReplaceMaterial(Ice);
        Assert.Equal(("Ice Ice", "Ice"), (MaterialNames(body), MaterialNames(hat)));
    }

    [Fact]
    public void RestoreCancelsPendingChangeOfOneRenderer()
    {
        helper.AddMaterial(Fire);
        helper.RestoreMaterial("Hat");
        WaitForMaterials();
        Assert.Equal(("Cloth Skin Fire", "Straw"), (MaterialNames(body), MaterialNames(hat)));
    }

    /// <summary>
    /// An added material must not be treated as an original one when the clothes change, even if it comes first in the list.
    /// </summary>
    [Fact]
    public void AddedMaterialIsNotTreatedAsOriginal()
    {
        var (cloth, skin) = (new Texture2D(1, 1), new Texture2D(1, 1));
        body.materials[0]!.SetTexture("_BaseMap", cloth);
        body.materials[1]!.SetTexture("_BaseMap", skin);
        helper.AddMaterial(Fire, index: 0);
        WaitForMaterials();
        helper.InitOriginalMaterial();
        helper.ReplaceMaterial(Ice, isReplaceTex: true);
        WaitForMaterials();
        Assert.Equal(("Fire Ice Ice", "Fire Ice"), (MaterialNames(body), MaterialNames(hat)));
        Assert.Equal([cloth, skin], body.materials[1..].Select(ice => ice!.GetTexture("_BaseMap")));
        helper.RestoreMaterial();
        Assert.Equal(("Cloth Skin", "Straw"), (MaterialNames(body), MaterialNames(hat)));
    }

    [Fact]
    public void CanceledReplacementCanBeRequestedAgain()
    {
        helper.ReplaceMaterial(Ice);
        helper.RemoveMaterial(Ice, "Hat");
        helper.ReplaceMaterial(Ice);
        WaitForMaterials();
        Assert.Equal(("Ice Ice", "Ice"), (MaterialNames(body), MaterialNames(hat)));

        // The replaced material does not return, and parameters of the hit effect do not remain on the original materials.
        helper.ReplaceMaterial(Fire);
        helper.SetMaterialParamFloat("_Smoothness", 0.9f);
        helper.SetMaterialTexture("_BaseMap", Red, "default");
        helper.RemoveMaterial(Fire);
        WaitForMaterials();
        Assert.Equal(("Cloth Skin", "Straw"), (MaterialNames(body), MaterialNames(hat)));
        Assert.NotEqual(0.9f, hat.material!.GetFloat("_Smoothness"));
        Assert.Equal("Red", hat.material.GetTexture("_BaseMap")?.name);
    }

    /// <summary>A frozen horse also freezes its rider, who has a separate helper.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void TwoHelpersRestoreOriginalMaterials(bool removesOuterFirst)
    {
        SceneObject horse = new("Horse");
        character.transform.SetParent(horse.transform);
        MaterialHelper outerHelper = horse.AddComponent<MaterialHelper>();
        outerHelper.ReplaceMaterial(Ice);
        PackedAssets.RunUntil(() => outerHelper.loadingMat.Count == 0);
        helper.ReplaceMaterial(Fire);
        WaitForMaterials();
        Assert.Equal("Fire Fire", MaterialNames(body));
        if (removesOuterFirst)
            outerHelper.RemoveMaterial(Ice);
        helper.RemoveMaterial(Fire);
        outerHelper.RemoveMaterial(Ice);
        Assert.Equal(("Cloth Skin", "Straw"), (MaterialNames(body), MaterialNames(hat)));
    }

    /// <summary>The horse gets its material helper while the helper of the rider has replaced the rider's materials.</summary>
    [Fact]
    public void MaterialOfOtherHelperIsNotTreatedAsOriginal()
    {
        helper.ReplaceMaterial(Fire);
        helper.AddMaterial(Ice);
        WaitForMaterials();
        SceneObject horse = new("Horse");
        character.transform.SetParent(horse.transform);
        MaterialHelper outerHelper = horse.AddComponent<MaterialHelper>();
        helper.RemoveMaterial(Fire);
        helper.RemoveMaterial(Ice);
        outerHelper.ReplaceMaterial(Ice);
        outerHelper.RemoveMaterial(Ice);
        Assert.Equal(("Cloth Skin", "Straw"), (MaterialNames(body), MaterialNames(hat)));
    }

    /// <summary>
    /// A renderer that leaves its character must get its original materials, for example if a weapon is given away or a rider
    /// dismounts.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void DetachedRendererGetsOriginalMaterials(bool reinitializes)
    {
        helper.ReplaceMaterial(Ice);
        helper.AddMaterial(Fire);
        WaitForMaterials();
        SceneObject other = new("Other");
        hat.transform.SetParent(other.transform);
        MaterialHelper nextHelper = other.AddComponent<MaterialHelper>();
        if (reinitializes)
            helper.InitOriginalMaterial();
        helper.RemoveMaterial(Fire);
        Assert.Equal(("Ice Ice", "Straw"), (MaterialNames(body), MaterialNames(hat)));
        nextHelper.SetMaterialParamFloat("_Smoothness", 0.9f);
        helper.ReplaceMaterial(Fire);
        Engine.Object.DestroyImmediate(character);
        Assert.Equal(("Straw", 0.9f), (MaterialNames(hat), hat.material!.GetFloat("_Smoothness")));
        nextHelper.ReplaceMaterial(Ice);
        PackedAssets.RunUntil(() => nextHelper.loadingMat.Count == 0);
        nextHelper.RemoveMaterial(Ice);
        Assert.Equal("Straw", MaterialNames(hat));
    }

    /// <summary>A rider dismounts while a helper fades out the horse and the rider.</summary>
    [Fact]
    public void DetachedRendererGetsOriginalValues()
    {
        SceneObject horse = new("Horse");
        character.transform.SetParent(horse.transform);
        MaterialHelper outerHelper = horse.AddComponent<MaterialHelper>();
        float Value(string name) => hat.material!.GetFloat(name);
        float originalValue = Value("_Smoothness");
        helper.SetMaterialParamFloat("_Metallic", 0.25f);
        outerHelper.SetMaterialParamFloat("_Smoothness", 0.75f);
        Assert.Equal((0.25f, 0.75f), (Value("_Metallic"), Value("_Smoothness")));
        character.transform.SetParent(null);
        Engine.Object.DestroyImmediate(horse);
        Assert.Equal((0.25f, originalValue), (Value("_Metallic"), Value("_Smoothness")));
    }

    [Fact]
    public void RenderersWithSameNameAreAllReplaced()
    {
        Renderer secondHat = AddRenderer<MeshRenderer>("Hat", "Felt");
        helper.InitOriginalMaterial();
        helper.ReplaceMaterial(Ice);
        WaitForMaterials();
        Assert.Equal(("Ice", "Ice"), (MaterialNames(hat), MaterialNames(secondHat)));
        // The replacement is removed before it is loaded.
        helper.ReplaceMaterial(Fire);
        helper.RemoveMaterial(Fire);
        Assert.Equal(("Straw", "Felt"), (MaterialNames(hat), MaterialNames(secondHat)));
    }

    [Fact]
    public void FailedLoadDoesNotBlockOtherChanges()
    {
        helper.ReplaceMaterial(Missing);
        helper.ReplaceMaterial(Missing, renderName: "Hat");
        helper.AddMaterial(Missing);
        helper.SetMaterialTexture("_BaseMap", "looks/Missing.png");
        helper.SetMaterialParamFloat("_Smoothness", 0.25f);
        helper.SetMaterialParamFloat("_Smoothness", 0.75f, Missing);
        WaitForMaterials();
        Assert.Contains(Missing, TakeProblem());
        Assert.Contains("looks/Missing.png", TakeProblem());
        Assert.Empty(helper.opDict);
        Assert.Equal("Cloth Skin", MaterialNames(body));
        Assert.Equal(0.25f, hat.material!.GetFloat("_Smoothness"));
        Assert.Empty(helper.replacedMaterial);
        Assert.Empty(helper.setMaterialRecords);
    }

    /// <summary>
    /// Changes of all materials wait for all loads. Changes of one material wait only for the load of this material.
    /// </summary>
    [Fact]
    public void PendingChangeDoesNotOverrideNewerOne()
    {
        helper.ReplaceMaterial(Fire, renderName: "Hat");
        WaitForMaterials();
        helper.AddMaterial(Ice, renderName: "Body");
        helper.SetMaterialParamFloat("_Smoothness", 0.25f);
        helper.SetMaterialParamFloat("_Smoothness", 0.75f, Fire);
        Assert.Equal(0.75f, hat.material!.GetFloat("_Smoothness"));
        WaitForMaterials();
        Assert.Equal(0.75f, hat.material.GetFloat("_Smoothness"));
        Assert.Equal(0.25f, body.material!.GetFloat("_Smoothness"));
    }

    [Fact]
    public void ChangesAffectOnlySelectedMaterials()
    {
        var texture = new Texture2D(1, 1, GraphicsFormat.R8G8B8A8_SRGB);
        body.material!.SetTexture("_BaseMap", texture);
        helper.InitOriginalMaterial();
        helper.ReplaceMaterial(Ice, isReplaceTex: true, renderName: "Body");
        WaitForMaterials();
        Assert.Equal(texture, body.material!.GetTexture("_BaseMap"));

        helper.SetFloatOrColorAlpha("_BaseColor_Alpha", 0.5f, "default", "");
        Assert.Equal(new Color(1f, 1f, 1f, 0.5f), hat.material!.GetColor("_BaseColor"));
        Assert.Equal(Color.white, body.material.GetColor("_BaseColor"));
        helper.SetMaterialRenderQueue(2900, Ice);
        Assert.Equal((2900, false), (body.material.renderQueue, hat.material.renderQueue == 2900));
        helper.SetMaterialParamFloat("_Unknown", 1f);
        Assert.False(hat.material.HasFloat("_Unknown"));
        helper.SetMaterialParamFloat("_Unknown", 1f, isGlobal: true);
        Assert.True(hat.material.HasFloat("_Unknown"));

        // The index is out of range.
        helper.AddMaterial(Fire, index: 5);
        WaitForMaterials();
        Assert.Equal("Ice Ice", MaterialNames(body));
    }

    [Fact]
    public void FloatParametersAnimateInRealTime()
    {
        float Value() => hat.material!.GetFloat("_Smoothness");

        Time.timeScale = 0f;
        helper.LerpMaterialParamFloat("_Smoothness", 0.2f, 1f, 1f);
        Assert.Equal(0.2f, Value());
        Frame.Run(0.5);
        Assert.Equal(0.6f, Value(), 1e-3f);
        Frame.Run(0.75);
        Assert.Equal(1f, Value());
        // The finished animation has not been cleared, so a call that must not override it has no effect.
        helper.LerpMaterialParamFloat("_Smoothness", 0f, 0f, isOverride: false);
        Assert.Equal(1f, Value());
        helper.LerpMaterialParamFloat("_Smoothness", 0f, 1f, 2f, bPingPong: true);
        Frame.Run(1.0);
        Assert.Equal(0.5f, Value(), 1e-3f);
        Frame.Run(2.5);
        Assert.Equal(0.25f, Value(), 1e-3f);
        helper.ClearMaterialCoroutine("");
        Frame.Run(1.0);
        Assert.Equal(0.25f, Value(), 1e-3f);
        // On an inactive object, the animation ends immediately.
        helper.sceneObject.SetActive(false);
        helper.LerpMaterialParamFloat("_Smoothness", 0f, 0.75f, 1f);
        Assert.Equal(0.75f, Value());
        helper.sceneObject.SetActive(true);
        helper.LerpMaterialParamFloat("_Smoothness", 0f, 0.5f, 1f);
        helper.sceneObject.SetActive(false);
        Assert.Equal(0.5f, Value());
        // An endless animation continues when the object is active again.
        helper.LerpMaterialParamFloat("_Smoothness", 0f, 1f, 2f, bPingPong: true);
        for (int i = 0; i < 2; i++)
        {
            helper.sceneObject.SetActive(true);
            Frame.Run(0.5);
            Assert.Equal(0.25f, Value(), 1e-3f);
            helper.sceneObject.SetActive(false);
        }
        Time.timeScale = 1f;
    }

    /// <summary>The character is set up, or changes its clothes, while it is inactive.</summary>
    [Fact]
    public void InactiveCharacterMaterialsCanBeReplaced()
    {
        character.SetActive(false);
        SceneObject other = Engine.Object.Instantiate(character);
        MaterialHelper inactiveHelper = other.GetComponent<MaterialHelper>()!;
        inactiveHelper.ReplaceMaterial(Ice);
        helper.InitOriginalMaterial();
        helper.ReplaceMaterial(Ice);
        PackedAssets.RunUntil(() => inactiveHelper.loadingMat.Count == 0);
        other.SetActive(true);
        Assert.All(other.GetComponentsInChildren<Renderer>(), renderer => Assert.StartsWith("Ice", MaterialNames(renderer)));
        Assert.Equal("Ice Ice", MaterialNames(body));
    }

    /// <summary>A copy of a character has separate materials and can restore the original ones.</summary>
    /// <param name="isCopyOfCopy">Whether the copy is made from another copy that was never active.</param>
    [Theory]
    [InlineData(true, false)]
    [InlineData(false, false)]
    [InlineData(false, true)]
    public void CopyKeepsMaterialsAndRestoresOriginals(bool isRestored, bool isCopyOfCopy)
    {
        helper.SetFloatOrColorAlpha("_BaseColor_Alpha", 0.5f, "", "Hat");
        helper.ReplaceMaterial(Ice, renderName: "Body");
        helper.AddMaterial(Fire);
        WaitForMaterials();
        character.SetActive(!isCopyOfCopy);
        SceneObject copy = Engine.Object.Instantiate(character);
        if (isCopyOfCopy)
            copy = Engine.Object.Instantiate(copy);
        copy.SetActive(true);
        Engine.Object.DestroyImmediate(character);
        AssetSystem.UnloadUnusedAssets();
        MaterialHelper copiedHelper = copy.GetComponent<MaterialHelper>()!;
        var (copiedBody, copiedHat) = (copiedHelper.renderDict["Body"], copiedHelper.renderDict["Hat"]);
        Assert.Equal(("Ice Ice Fire", "Straw Fire"), (MaterialNames(copiedBody), MaterialNames(copiedHat)));
        copiedHelper.ReplaceMaterial(Ice, renderName: "Body");
        if (isRestored)
            copiedHelper.RestoreMaterial();
        else
        {
            copiedHelper.RemoveMaterial(Ice);
            copiedHelper.RemoveMaterial(Fire);
        }
        Assert.Equal(("Cloth Skin", "Straw"), (MaterialNames(copiedBody), MaterialNames(copiedHat)));
        Assert.All(copiedBody.sharedMaterials, material => Assert.True(material.Exists()));
        Assert.Equal(isRestored ? 1f : 0.5f, copiedHat.sharedMaterial!.color.a);
    }

    /// <summary>
    /// Temporary changes must not be treated as original values, for example if a character changes its clothes while it fades
    /// out.
    /// </summary>
    [Fact]
    public void TemporaryChangeIsNotTreatedAsOriginal()
    {
        var (originalTexture, normalMap) = (new Texture2D(1, 1), new Texture2D(1, 1));
        hat.material!.SetTexture("_BaseMap", originalTexture);
        helper.SetFloatOrColorAlpha("_BaseColor_Alpha", 0.5f, "", "");
        helper.SetMaterialTexture("_BaseMap", Red);
        WaitForMaterials();
        hat.material.SetTexture("_BumpMap", normalMap);
        helper.InitOriginalMaterial();
        helper.ReplaceMaterial(Ice, isReplaceTex: true);
        WaitForMaterials();
        Assert.Equal(originalTexture, hat.material!.GetTexture("_BaseMap"));
        helper.RemoveMaterial(Ice);
        helper.SetFloatOrColorAlpha("_BaseColor_Alpha", 0.25f, "", "");
        helper.RestoreMaterial();
        Assert.Equal(
            (1f, originalTexture, normalMap),
            (hat.material!.color.a, hat.material.GetTexture("_BaseMap"), hat.material.GetTexture("_BumpMap"))
        );
    }

    [Fact]
    public void DestroyedHelperRestoresMaterialsAndReleasesLoads()
    {
        helper.ReplaceMaterial(Ice);
        WaitForMaterials();
        helper.ReplaceMaterial(Fire);
        Engine.Object.DestroyImmediate(helper);
        CompleteLoad(Fire);
        Assert.Equal("Cloth Skin", MaterialNames(body));
        Assert.All(AssetSystem.GetAllProvider(), load => Assert.Equal(0, load.RefCount));
    }
}
