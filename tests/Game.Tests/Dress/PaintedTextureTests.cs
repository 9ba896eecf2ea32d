using Engine;
using VoskEngine;

namespace GameTests.Dress;

public class PaintedTextureTests : DressTest
{
    const string Slot = "_BaseMap";

    readonly Renderer body;
    readonly VoskEngine.CharacterMeshHelper dress;

    public PaintedTextureTests()
    {
        // A bone with the same name precedes the renderer.
        new SceneObject("Body").transform.SetParent(hero.transform);
        body = AddPart("Body");
        dress = hero.AddComponent<VoskEngine.CharacterMeshHelper>();
    }

    SkinnedMeshRenderer AddPart(string name)
    {
        SkinnedMeshRenderer part = new SceneObject(name).AddComponent<SkinnedMeshRenderer>();
        part.transform.SetParent(hero.transform);
        part.sharedMaterials = [Cloth(Color.red), Cloth(Color.blue)];
        return part;
    }

    static Material Cloth(Color color)
    {
        var cloth = new Material(Shader.Find("Objects/Figure")!);
        cloth.SetTexture(Slot, Plain(color));
        return cloth;
    }

    static Texture2D Plain(Color color, GraphicsFormat format = GraphicsFormat.R8G8B8A8_SRGB)
    {
        var texture = new Texture2D(8, 4, format);
        texture.SetPixels([.. Enumerable.Repeat(color, 32)]);
        texture.Apply();
        return texture;
    }

    Texture Shown(int material) => body.sharedMaterials[material]!.GetTexture(Slot)!;

    static void AssertColor(Color expected, Texture texture)
    {
        Color color = PixelOf(texture, 1, 1).linear;
        Assert.True(((Vector4)(expected - color)).magnitude < 0.02f, $"{color} instead of {expected}");
    }

    [Fact]
    public void PaintLiesOverPaintUntilItIsWashedOff()
    {
        Texture red = Shown(0),
            blue = Shown(1);
        dress.CombineTexture("Body", Slot, Plain(new(0f, 1f, 0f, 0.5f)), false, 0, 1);
        AssertColor(new(0.5f, 0.5f, 0f), Shown(0));
        dress.CombineTexture("Body", Slot, Plain(new(0f, 0f, 1f, 0.5f)), false, 0, 2);
        AssertColor(new(0.25f, 0.25f, 0.5f), Shown(0));
        Assert.Equal((4, 2, TextureWrapMode.Repeat), (Shown(0).width, Shown(0).height, Shown(0).wrapMode));

        // Each material has its own painted texture.
        dress.CombineTexture("Body", Slot, Plain(Color.green), false, 1, 1);
        dress.RestoreTexture("Body", Slot, 0);
        Assert.Equal(red, Shown(0));
        AssertColor(Color.green, Shown(1));
        dress.RestoreTexture("Body", Slot, 1);
        Assert.Equal(blue, Shown(1));
        Assert.Empty(dress.blendRTs);

        dress.CombineTexture("Body", Slot, Plain(Color.green), false, 2, 1);
        dress.CombineTexture("Body", "_EmissionMap", Plain(Color.green), false, 0, 1);
        dress.CombineTexture("Nobody", Slot, Plain(Color.green), false, 0, 1);
        Assert.Empty(dress.blendRTs);
    }

    [Fact]
    public void BumpsAreAddedToEachOther()
    {
        Vector3 Packed(float x, float y) => new Vector3(x, y, MathF.Sqrt(1f - x * x - y * y)) * 0.5f + Vector3.one * 0.5f;
        Texture2D Bump(Vector3 n) => Plain(new(n.x, n.y, n.z), GraphicsFormat.R8G8B8A8_UNorm);

        body.material!.SetTexture("_BumpMap", Bump(Packed(0.5f, 0f)));
        dress.CombineTexture("Body", "_BumpMap", Bump(Packed(0f, 0.5f)), true, 0, 1);
        Color sum = PixelOf(body.material.GetTexture("_BumpMap")!, 1, 1);
        Assert.Equal(sum.r, sum.g, 0.01f);
        Assert.True(sum.r > 0.7f && sum.b > 0.7f, sum.ToString());
    }

    /// <summary>The next mesh with the same name starts with its original texture.</summary>
    [Fact]
    public void PaintGoesWithWhatItWasOn()
    {
        for (int i = 0; i < 2; i++)
        {
            var coat = new SceneObject("Model");
            SkinnedMeshRenderer part = AddPart("Coat");
            part.transform.SetParent(coat.transform);
            Texture own = part.sharedMaterial!.GetTexture(Slot)!;
            dress.CombineMesh(coat, "coat");
            dress.CombineTexture("Coat", Slot, Plain(Color.green), false, 0, 1);
            Assert.NotEqual(own, part.sharedMaterial.GetTexture(Slot));
            dress.RestoreTexture("Coat", Slot, 0);
            Assert.Equal(own, part.sharedMaterial.GetTexture(Slot));
            dress.CombineTexture("Coat", Slot, Plain(Color.green), false, 0, 1);
            dress.RemoveMesh("coat");
            Assert.Empty(dress.blendRTs);
        }
    }

    /// <summary>
    /// Textures that are painted over or restored return to the pool. A material that still used one would show the texture of
    /// another character.
    /// </summary>
    [Fact]
    public void PaintThatIsCoveredMeanwhileChangesToo()
    {
        Texture red = Shown(0);
        dress.CombineTexture("Body", Slot, Plain(Color.green), false, 0, 1);
        Material?[] own = body.materials;

        // The replacement material shows the texture of the replaced material.
        body.sharedMaterials = [new(own[0]!), own[1]];
        dress.CombineTexture("Body", Slot, Plain(Color.blue), false, 0, 1);
        AssertColor(Color.blue, own[0]!.GetTexture(Slot)!);
        dress.RestoreTexture("Body", Slot, 0);
        Assert.Equal((red, red), (Shown(0), own[0]!.GetTexture(Slot)));

        // The second material is removed from the renderer. Restoring its texture must not affect the remaining material.
        dress.CombineTexture("Body", Slot, Plain(Color.green), false, 1, 1);
        body.materials = [body.materials[1]];
        dress.RestoreTexture("Body", Slot, 1);
        Assert.IsType<Texture2D>(Shown(0));
        body.sharedMaterials = own;

        dress.CombineTexture("Body", Slot, Plain(Color.green), false, 0, 1);
        body.sharedMaterial = new(body.sharedMaterial!);
        Engine.Object.DestroyImmediate(dress);
        Assert.Equal(red, Shown(0));
    }

    /// <summary>The added material may even be the one that combines textures.</summary>
    [Fact]
    public void AFigureThatGlowsIsPaintedWhereItAlwaysWas()
    {
        Texture blue = Shown(1);
        MaterialHelper looks = hero.AddComponent<VoskEngine.MaterialHelper>();
        looks.AddMaterial(VoskEngine.CharacterMeshHelper.blendTexturePath, index: 0);
        Assert.Equal(3, body.sharedMaterials.Length);
        dress.CombineTexture("Body", Slot, Plain(Color.green), false, 0, 1);
        looks.RemoveMaterial(VoskEngine.CharacterMeshHelper.blendTexturePath);
        AssertColor(Color.green, Shown(0));
        Assert.Equal(blue, Shown(1));
    }

    [Fact]
    public void ACopyKeepsThePaintThatItWasMadeWithUntilItIsWashedOff()
    {
        Texture red = Shown(0);
        dress.CombineTexture("Body", Slot, Plain(Color.green), false, 0, 1);
        SceneObject copy = Engine.Object.Instantiate(hero);
        dress.CombineTexture("Body", Slot, Plain(Color.blue), false, 0, 1);
        // This call could reuse a texture that was returned to the pool by mistake.
        dress.CombineTexture("Body", Slot, Plain(Color.white), false, 1, 1);
        Material worn = copy.GetComponentInChildren<Renderer>()!.sharedMaterials[0]!;
        AssertColor(Color.green, worn.GetTexture(Slot)!);
        copy.GetComponent<VoskEngine.CharacterMeshHelper>()!.RestoreTexture("Body", Slot, 0);
        Assert.Equal(red, worn.GetTexture(Slot));
        AssertColor(Color.blue, Shown(0));
    }

    /// <summary>The shared material of other characters does not change either.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void ACoatThatIsCoveredForAWhileIsPaintedToo(bool showsIt)
    {
        string ice = VoskEngine.CharacterMeshHelper.blendTexturePath;
        Material shared = body.sharedMaterials[0]!;
        Texture red = Shown(0);
        MaterialHelper looks = hero.AddComponent<VoskEngine.MaterialHelper>();
        looks.ReplaceMaterial(ice);
        if (showsIt)
            body.materials[0]!.SetTexture(Slot, red);
        dress.CombineTexture("Body", Slot, Plain(Color.green), false, 0, 1);
        if (showsIt)
            AssertColor(Color.green, Shown(0));
        looks.InitOriginalMaterial();
        looks.RemoveMaterial(ice);
        AssertColor(Color.green, Shown(0));
        Assert.Equal(red, shared.GetTexture(Slot));
        dress.RestoreTexture("Body", Slot, 0);
        Assert.Equal(red, Shown(0));
    }
}
