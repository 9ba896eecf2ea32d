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
    readonly SceneObject figure;
    readonly Renderer body;
    readonly Renderer hat;
    readonly MaterialHelper looks;

    public MaterialHelperTests()
    {
        assets = new(Look(Ice), Look(Fire), Picture(Red), Picture(Blue));
        figure = new("Figure");
        body = Add<SkinnedMeshRenderer>("Body", "Cloth", "Skin");
        hat = Add<MeshRenderer>("Hat", "Straw");
        looks = figure.AddComponent<MaterialHelper>();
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

    static (string, byte[]) Look(string path) =>
        ("Assets/Package/" + path, """{"Engine.Material":{"shader":"shaders/Objects/Figure.shader"}}"""u8.ToArray());

    static (string, byte[]) Picture(string path) => ("Assets/Package/" + path, StoredFile.Write(new Texture2D(1, 1)));

    T Add<T>(string name, params string[] materials)
        where T : Renderer
    {
        T renderer = new SceneObject(name).AddComponent<T>();
        renderer.transform.SetParent(figure.transform);
        renderer.sharedMaterials =
        [
            .. materials.Select(material => new Material(Shader.Find("Objects/Figure")!) { name = material }),
        ];
        return renderer;
    }

    static string Shown(Renderer renderer) =>
        string.Join(' ', renderer.sharedMaterials.Select(material => material!.name.Split(' ')[0]));

    void Settle() => PackedAssets.RunUntil(() => looks.loadingMat.Count == 0);

    /// <summary>Completes a load immediately, before other loads that started earlier.</summary>
    static void Finish(string path, Type? type = null) => AssetSystem.LoadAssetSync(path, type ?? typeof(Material)).Release();

    [Fact]
    public void AReplacementComesWhenItIsLoadedAndGoesAgain()
    {
        looks.AddMaterial(Fire, renderName: "Body");
        Settle();
        looks.ReplaceMaterial(Ice);
        looks.SetMaterialParamFloat("_Smoothness", 0.9f);
        Assert.Equal("Cloth Skin Fire", Shown(body));
        Assert.NotEqual(0.9f, body.materials[0]!.GetFloat("_Smoothness"));
        Settle();
        Assert.Equal("Ice Ice Fire", Shown(body));
        Assert.Equal("Ice", Shown(hat));
        Assert.All(body.materials, material => Assert.Equal(0.9f, material!.GetFloat("_Smoothness")));

        looks.RemoveMaterial(Ice, "Hat");
        Assert.Equal("Straw", Shown(hat));
        looks.RemoveMaterial(Ice);
        Assert.Equal("Cloth Skin Fire", Shown(body));
        looks.RemoveMaterial(Fire);
        Assert.Equal("Cloth Skin", Shown(body));
    }

    [Fact]
    public void TheLastWishCountsWhateverIsLoadedFirst()
    {
        looks.ReplaceMaterial(Ice);
        looks.ReplaceMaterial(Ice);
        looks.ReplaceMaterial(Fire);
        Finish(Fire);
        Assert.Equal("Fire Fire", Shown(body));
        Settle();
        Assert.Equal("Fire Fire", Shown(body));
        looks.RemoveMaterial(Ice);
        Assert.Equal("Fire Fire", Shown(body));
        looks.RestoreMaterial();
        Assert.Equal("Cloth Skin", Shown(body));
        looks.ReplaceMaterial(Fire);
        Assert.Equal("Fire Fire", Shown(body));
    }

    [Fact]
    public void TheTextureThatWasAskedForLastCountsWhicheverIsLoadedFirst()
    {
        looks.ReplaceMaterial(Ice);
        Settle();
        looks.SetMaterialTexture("_BaseMap", Red, Ice);
        looks.SetMaterialTexture("_BaseMap", Blue);
        Finish(Blue, typeof(Texture));
        Settle();
        Assert.Equal("Blue", hat.material!.GetTexture("_BaseMap")!.name);
    }

    [Fact]
    public void ATextureCountsMoreThanThoseThatANewMaterialTakesOver()
    {
        hat.material!.SetTexture("_BaseMap", new Texture2D(1, 1));
        looks.InitOriginalMaterial();
        looks.ReplaceMaterial(Ice, isReplaceTex: true);
        looks.SetMaterialTexture("_BaseMap", Blue);
        looks.AddMaterial(Fire);
        Finish(Blue, typeof(Texture));
        Finish(Ice);
        Settle();
        Assert.Equal("Blue", hat.material!.GetTexture("_BaseMap")!.name);
    }

    [Fact]
    public void WhatIsStillLoadingCanBeCalledOff()
    {
        looks.ReplaceMaterial(Ice);
        looks.AddMaterial(Fire);
        looks.SetMaterialParamFloat("_Smoothness", 0.9f);
        looks.SetMaterialTexture("_BaseMap", Red);
        looks.RestoreMaterial();
        Settle();
        Assert.Equal("Cloth Skin", Shown(body));
        Assert.NotEqual(0.9f, body.material!.GetFloat("_Smoothness"));
        Assert.Null(body.material.GetTexture("_BaseMap"));
        looks.ReplaceMaterial(Ice, renderName: "Body");
        looks.ReplaceMaterial(Ice);
        Assert.Equal(("Ice Ice", "Ice"), (Shown(body), Shown(hat)));
    }

    [Fact]
    public void WhatIsStillLoadingForAllCanBeCalledOffForOne()
    {
        looks.AddMaterial(Fire);
        looks.RestoreMaterial("Hat");
        Settle();
        Assert.Equal(("Cloth Skin Fire", "Straw"), (Shown(body), Shown(hat)));
    }

    /// <summary>
    /// Added materials are not treated as originals after new clothes either, even if they come first in the list.
    /// </summary>
    [Fact]
    public void WhatWasAddedIsNotTakenForAnOriginal()
    {
        var (cloth, skin) = (new Texture2D(1, 1), new Texture2D(1, 1));
        body.materials[0]!.SetTexture("_BaseMap", cloth);
        body.materials[1]!.SetTexture("_BaseMap", skin);
        looks.AddMaterial(Fire, index: 0);
        Settle();
        looks.InitOriginalMaterial();
        looks.ReplaceMaterial(Ice, isReplaceTex: true);
        Settle();
        Assert.Equal(("Fire Ice Ice", "Fire Ice"), (Shown(body), Shown(hat)));
        Assert.Equal([cloth, skin], body.materials[1..].Select(ice => ice!.GetTexture("_BaseMap")));
        looks.RestoreMaterial();
        Assert.Equal(("Cloth Skin", "Straw"), (Shown(body), Shown(hat)));
    }

    [Fact]
    public void WhatWasCalledOffCanBeWantedAgainBeforeItIsLoaded()
    {
        looks.ReplaceMaterial(Ice);
        looks.RemoveMaterial(Ice, "Hat");
        looks.ReplaceMaterial(Ice);
        Settle();
        Assert.Equal(("Ice Ice", "Ice"), (Shown(body), Shown(hat)));

        // The replaced material does not return, and parameters of the hit effect do not remain on the original materials.
        looks.ReplaceMaterial(Fire);
        looks.SetMaterialParamFloat("_Smoothness", 0.9f);
        looks.SetMaterialTexture("_BaseMap", Red, "default");
        looks.RemoveMaterial(Fire);
        Settle();
        Assert.Equal(("Cloth Skin", "Straw"), (Shown(body), Shown(hat)));
        Assert.NotEqual(0.9f, hat.material!.GetFloat("_Smoothness"));
        Assert.Equal("Red", hat.material.GetTexture("_BaseMap")?.name);
    }

    /// <summary>A frozen horse also freezes its rider, who has a separate helper.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void TwoHelpersOfOneRendererLeaveItsOwnMaterials(bool isFirstOffFirst)
    {
        SceneObject horse = new("Horse");
        figure.transform.SetParent(horse.transform);
        MaterialHelper all = horse.AddComponent<MaterialHelper>();
        all.ReplaceMaterial(Ice);
        PackedAssets.RunUntil(() => all.loadingMat.Count == 0);
        looks.ReplaceMaterial(Fire);
        Settle();
        Assert.Equal("Fire Fire", Shown(body));
        if (isFirstOffFirst)
            all.RemoveMaterial(Ice);
        looks.RemoveMaterial(Fire);
        all.RemoveMaterial(Ice);
        Assert.Equal(("Cloth Skin", "Straw"), (Shown(body), Shown(hat)));
    }

    /// <summary>The horse gets its helper while the rider has other materials.</summary>
    [Fact]
    public void WhatAnotherHelperShowsIsNotTakenForAnOriginal()
    {
        looks.ReplaceMaterial(Fire);
        looks.AddMaterial(Ice);
        Settle();
        SceneObject horse = new("Horse");
        figure.transform.SetParent(horse.transform);
        MaterialHelper all = horse.AddComponent<MaterialHelper>();
        looks.RemoveMaterial(Fire);
        looks.RemoveMaterial(Ice);
        all.ReplaceMaterial(Ice);
        all.RemoveMaterial(Ice);
        Assert.Equal(("Cloth Skin", "Straw"), (Shown(body), Shown(hat)));
    }

    /// <summary>For example, a weapon is given away or a rider dismounts.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void WhatLeavesTheFigureLeavesItsLooksBehind(bool isLookedForAnew)
    {
        looks.ReplaceMaterial(Ice);
        looks.AddMaterial(Fire);
        Settle();
        SceneObject other = new("Other");
        hat.transform.SetParent(other.transform);
        MaterialHelper next = other.AddComponent<MaterialHelper>();
        if (isLookedForAnew)
            looks.InitOriginalMaterial();
        looks.RemoveMaterial(Fire);
        Assert.Equal(("Ice Ice", "Straw"), (Shown(body), Shown(hat)));
        next.SetMaterialParamFloat("_Smoothness", 0.9f);
        looks.ReplaceMaterial(Fire);
        Engine.Object.DestroyImmediate(figure);
        Assert.Equal(("Straw", 0.9f), (Shown(hat), hat.material!.GetFloat("_Smoothness")));
        next.ReplaceMaterial(Ice);
        PackedAssets.RunUntil(() => next.loadingMat.Count == 0);
        next.RemoveMaterial(Ice);
        Assert.Equal("Straw", Shown(hat));
    }

    /// <summary>A rider dismounts while a helper fades out the horse and the rider.</summary>
    [Fact]
    public void WhatLeavesTheFigureDoesNotKeepItsValues()
    {
        SceneObject horse = new("Horse");
        figure.transform.SetParent(horse.transform);
        MaterialHelper all = horse.AddComponent<MaterialHelper>();
        float Value(string name) => hat.material!.GetFloat(name);
        float before = Value("_Smoothness");
        looks.SetMaterialParamFloat("_Metallic", 0.25f);
        all.SetMaterialParamFloat("_Smoothness", 0.75f);
        Assert.Equal((0.25f, 0.75f), (Value("_Metallic"), Value("_Smoothness")));
        figure.transform.SetParent(null);
        Engine.Object.DestroyImmediate(horse);
        Assert.Equal((0.25f, before), (Value("_Metallic"), Value("_Smoothness")));
    }

    [Fact]
    public void PartsMayHaveTheSameName()
    {
        Renderer second = Add<MeshRenderer>("Hat", "Felt");
        looks.InitOriginalMaterial();
        looks.ReplaceMaterial(Ice);
        Settle();
        Assert.Equal(("Ice", "Ice"), (Shown(hat), Shown(second)));
        // The replacement is removed before it is loaded.
        looks.ReplaceMaterial(Fire);
        looks.RemoveMaterial(Fire);
        Assert.Equal(("Straw", "Felt"), (Shown(hat), Shown(second)));
    }

    [Fact]
    public void AFailedLoadHoldsNothingUp()
    {
        looks.ReplaceMaterial(Missing);
        looks.ReplaceMaterial(Missing, renderName: "Hat");
        looks.AddMaterial(Missing);
        looks.SetMaterialTexture("_BaseMap", "looks/Missing.png");
        looks.SetMaterialParamFloat("_Smoothness", 0.25f);
        looks.SetMaterialParamFloat("_Smoothness", 0.75f, Missing);
        Settle();
        Assert.Contains(Missing, TakeProblem());
        Assert.Contains("looks/Missing.png", TakeProblem());
        Assert.Empty(looks.opDict);
        Assert.Equal("Cloth Skin", Shown(body));
        Assert.Equal(0.25f, hat.material!.GetFloat("_Smoothness"));
        Assert.Empty(looks.replacedMaterial);
        Assert.Empty(looks.setMaterialRecords);
    }

    /// <summary>
    /// Changes of all materials wait for all loads. Changes of one material wait only for the load of this material.
    /// </summary>
    [Fact]
    public void OlderChangesDoNotOverrideNewerOnes()
    {
        looks.ReplaceMaterial(Fire, renderName: "Hat");
        Settle();
        looks.AddMaterial(Ice, renderName: "Body");
        looks.SetMaterialParamFloat("_Smoothness", 0.25f);
        looks.SetMaterialParamFloat("_Smoothness", 0.75f, Fire);
        Assert.Equal(0.75f, hat.material!.GetFloat("_Smoothness"));
        Settle();
        Assert.Equal(0.75f, hat.material.GetFloat("_Smoothness"));
        Assert.Equal(0.25f, body.material!.GetFloat("_Smoothness"));
    }

    [Fact]
    public void ChangesReachTheMaterialsThatTheyMean()
    {
        var picture = new Texture2D(1, 1, GraphicsFormat.R8G8B8A8_SRGB);
        body.material!.SetTexture("_BaseMap", picture);
        looks.InitOriginalMaterial();
        looks.ReplaceMaterial(Ice, isReplaceTex: true, renderName: "Body");
        Settle();
        Assert.Equal(picture, body.material!.GetTexture("_BaseMap"));

        looks.SetFloatOrColorAlpha("_BaseColor_Alpha", 0.5f, "default", "");
        Assert.Equal(new Color(1f, 1f, 1f, 0.5f), hat.material!.GetColor("_BaseColor"));
        Assert.Equal(Color.white, body.material.GetColor("_BaseColor"));
        looks.SetMaterialRenderQueue(2900, Ice);
        Assert.Equal((2900, false), (body.material.renderQueue, hat.material.renderQueue == 2900));
        looks.SetMaterialParamFloat("_Unknown", 1f);
        Assert.False(hat.material.HasFloat("_Unknown"));
        looks.SetMaterialParamFloat("_Unknown", 1f, isGlobal: true);
        Assert.True(hat.material.HasFloat("_Unknown"));

        // The index is out of range.
        looks.AddMaterial(Fire, index: 5);
        Settle();
        Assert.Equal("Ice Ice", Shown(body));
    }

    [Fact]
    public void NumbersFadeByTheClock()
    {
        float Value() => hat.material!.GetFloat("_Smoothness");

        Time.timeScale = 0f;
        looks.LerpMaterialParamFloat("_Smoothness", 0.2f, 1f, 1f);
        Assert.Equal(0.2f, Value());
        Frame.Run(0.5);
        Assert.Equal(0.6f, Value(), 1e-3f);
        Frame.Run(0.75);
        Assert.Equal(1f, Value());
        // The finished animation has not been cleared, so a call that must not override it has no effect.
        looks.LerpMaterialParamFloat("_Smoothness", 0f, 0f, isOverride: false);
        Assert.Equal(1f, Value());
        looks.LerpMaterialParamFloat("_Smoothness", 0f, 1f, 2f, bPingPong: true);
        Frame.Run(1.0);
        Assert.Equal(0.5f, Value(), 1e-3f);
        Frame.Run(2.5);
        Assert.Equal(0.25f, Value(), 1e-3f);
        looks.ClearMaterialCoroutine("");
        Frame.Run(1.0);
        Assert.Equal(0.25f, Value(), 1e-3f);
        // On an inactive object, the animation ends immediately.
        looks.sceneObject.SetActive(false);
        looks.LerpMaterialParamFloat("_Smoothness", 0f, 0.75f, 1f);
        Assert.Equal(0.75f, Value());
        looks.sceneObject.SetActive(true);
        looks.LerpMaterialParamFloat("_Smoothness", 0f, 0.5f, 1f);
        looks.sceneObject.SetActive(false);
        Assert.Equal(0.5f, Value());
        // An endless animation continues when the object is active again.
        looks.LerpMaterialParamFloat("_Smoothness", 0f, 1f, 2f, bPingPong: true);
        for (int i = 0; i < 2; i++)
        {
            looks.sceneObject.SetActive(true);
            Frame.Run(0.5);
            Assert.Equal(0.25f, Value(), 1e-3f);
            looks.sceneObject.SetActive(false);
        }
        Time.timeScale = 1f;
    }

    /// <summary>The character is set up, or changes its clothes, while it is inactive.</summary>
    [Fact]
    public void AFigureThatIsSwitchedOffCanBeChanged()
    {
        figure.SetActive(false);
        SceneObject other = Engine.Object.Instantiate(figure);
        MaterialHelper unseen = other.GetComponent<MaterialHelper>()!;
        unseen.ReplaceMaterial(Ice);
        looks.InitOriginalMaterial();
        looks.ReplaceMaterial(Ice);
        PackedAssets.RunUntil(() => unseen.loadingMat.Count == 0);
        other.SetActive(true);
        Assert.All(other.GetComponentsInChildren<Renderer>(), renderer => Assert.StartsWith("Ice", Shown(renderer)));
        Assert.Equal("Ice Ice", Shown(body));
    }

    /// <summary>The copy has separate materials and can restore the originals.</summary>
    /// <param name="isSecond">Whether the copy is made from another copy that was never active.</param>
    [Theory]
    [InlineData(true, false)]
    [InlineData(false, false)]
    [InlineData(false, true)]
    public void ACopyKeepsTheLooksThatItWasMadeWith(bool isRestored, bool isSecond)
    {
        looks.SetFloatOrColorAlpha("_BaseColor_Alpha", 0.5f, "", "Hat");
        looks.ReplaceMaterial(Ice, renderName: "Body");
        looks.AddMaterial(Fire);
        Settle();
        figure.SetActive(!isSecond);
        SceneObject copy = Engine.Object.Instantiate(figure);
        if (isSecond)
            copy = Engine.Object.Instantiate(copy);
        copy.SetActive(true);
        Engine.Object.DestroyImmediate(figure);
        AssetSystem.UnloadUnusedAssets();
        MaterialHelper own = copy.GetComponent<MaterialHelper>()!;
        var (itsBody, itsHat) = (own.renderDict["Body"], own.renderDict["Hat"]);
        Assert.Equal(("Ice Ice Fire", "Straw Fire"), (Shown(itsBody), Shown(itsHat)));
        own.ReplaceMaterial(Ice, renderName: "Body");
        if (isRestored)
            own.RestoreMaterial();
        else
        {
            own.RemoveMaterial(Ice);
            own.RemoveMaterial(Fire);
        }
        Assert.Equal(("Cloth Skin", "Straw"), (Shown(itsBody), Shown(itsHat)));
        Assert.All(itsBody.sharedMaterials, material => Assert.True(material.Exists()));
        Assert.Equal(isRestored ? 1f : 0.5f, itsHat.sharedMaterial!.color.a);
    }

    /// <summary>For example, a character changes its clothes while it fades out.</summary>
    [Fact]
    public void WhatWasChangedForAWhileIsNotTakenForAnOriginal()
    {
        var (cloth, other) = (new Texture2D(1, 1), new Texture2D(1, 1));
        hat.material!.SetTexture("_BaseMap", cloth);
        looks.SetFloatOrColorAlpha("_BaseColor_Alpha", 0.5f, "", "");
        looks.SetMaterialTexture("_BaseMap", Red);
        Settle();
        hat.material.SetTexture("_BumpMap", other);
        looks.InitOriginalMaterial();
        looks.ReplaceMaterial(Ice, isReplaceTex: true);
        Settle();
        Assert.Equal(cloth, hat.material!.GetTexture("_BaseMap"));
        looks.RemoveMaterial(Ice);
        looks.SetFloatOrColorAlpha("_BaseColor_Alpha", 0.25f, "", "");
        looks.RestoreMaterial();
        Assert.Equal(
            (1f, cloth, other),
            (hat.material!.color.a, hat.material.GetTexture("_BaseMap"), hat.material.GetTexture("_BumpMap"))
        );
    }

    [Fact]
    public void ItsEndGivesEverythingBack()
    {
        looks.ReplaceMaterial(Ice);
        Settle();
        looks.ReplaceMaterial(Fire);
        Engine.Object.DestroyImmediate(looks);
        Finish(Fire);
        Assert.Equal("Cloth Skin", Shown(body));
        Assert.All(AssetSystem.GetAllProvider(), load => Assert.Equal(0, load.RefCount));
    }
}
