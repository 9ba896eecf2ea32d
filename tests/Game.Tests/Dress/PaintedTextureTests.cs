/*
 * Checks how textures painted onto a character's renderers are shown, put back and released. The
 * constructor gives the inherited hero one part, "Body", with a red and a blue material, and adds
 * the helper under test; xUnit builds a new instance for each test case, so these fields start
 * afresh. The tests paint with CombineTexture, read the outcome from the materials, and undo it
 * with RestoreTexture, RemoveMesh or the destruction of the helper. An empty blendRTs is their
 * sign that no painted texture is still held.
 */
using Engine;
using VoskEngine;

namespace GameTests.Dress;

public class PaintedTextureTests : ClothingTest
{
    const string TextureProperty = "_BaseMap";

    readonly Renderer body;
    readonly VoskEngine.CharacterMeshHelper clothing;

    public PaintedTextureTests()
    {
        // A bone with the same name precedes the renderer.
        new SceneObject("Body").transform.SetParent(hero.transform);
        // The part is added after the bone of the same name, so looking up "Body" must skip an
        // object without a renderer.
        body = AddPart("Body");
        clothing = hero.AddComponent<VoskEngine.CharacterMeshHelper>();
    }

    /// <summary>
    /// Slot 0 is red and slot 1 is blue. The tests address them by these indices, so the order
    /// matters.
    /// </summary>
    SkinnedMeshRenderer AddPart(string name)
    {
        SkinnedMeshRenderer renderer = new SceneObject(name).AddComponent<SkinnedMeshRenderer>();
        renderer.transform.SetParent(hero.transform);
        renderer.sharedMaterials = [CreateMaterial(Color.red), CreateMaterial(Color.blue)];
        return renderer;
    }

    static Material CreateMaterial(Color color)
    {
        var material = new Material(Shader.Find("Objects/Figure")!);
        material.SetTexture(TextureProperty, CreateTexture(color));
        return material;
    }

    /// <summary>
    /// The 8 by 4 size gives the 32 pixels that SetPixels receives; change both together. Colors
    /// use the sRGB default, while normal maps need a linear format so that their vectors are
    /// stored unconverted.
    /// </summary>
    static Texture2D CreateTexture(Color color, GraphicsFormat format = GraphicsFormat.R8G8B8A8_SRGB)
    {
        var texture = new Texture2D(8, 4, format);
        texture.SetPixels([.. Enumerable.Repeat(color, 32)]);
        texture.Apply();
        return texture;
    }

    /// <summary>
    /// Reads the slot anew on each call, so it follows materials that a test has swapped. It throws
    /// if the slot does not exist.
    /// </summary>
    Texture CurrentTexture(int materialIndex) => body.sharedMaterials[materialIndex]!.GetTexture(TextureProperty)!;

    static void AssertColor(Color expected, Texture texture)
    {
        // The pixel is converted to linear space, so expected colors must be linear as well. The
        // difference includes alpha, which is 1 where a test gives only three components.
        Color color = PixelOf(texture, 1, 1).linear;
        Assert.True(((Vector4)(expected - color)).magnitude < 0.02f, $"{color} instead of {expected}");
    }

    [Fact]
    public void PaintedTexturesCombineUntilRestored()
    {
        Texture red = CurrentTexture(0),
            blue = CurrentTexture(1);
        // Half-transparent green over red gives 0.5 * (1, 0, 0) + 0.5 * (0, 1, 0) = (0.5, 0.5, 0).
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(new(0f, 1f, 0f, 0.5f)), false, 0, 1);
        AssertColor(new(0.5f, 0.5f, 0f), CurrentTexture(0));
        // Blends with the previous result instead of the original red: half of (0.5, 0.5, 0) plus
        // half of blue is (0.25, 0.25, 0.5).
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(new(0f, 0f, 1f, 0.5f)), false, 0, 2);
        AssertColor(new(0.25f, 0.25f, 0.5f), CurrentTexture(0));
        // The painted texture measures 4 by 2, half of the 8 by 4 inputs in each direction.
        Assert.Equal(
            (4, 2, TextureWrapMode.Repeat),
            (CurrentTexture(0).width, CurrentTexture(0).height, CurrentTexture(0).wrapMode)
        );

        // Each material has its own painted texture.
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(Color.green), false, 1, 1);
        // Restoring slot 0 must bring back the very same texture object and leave the paint in
        // slot 1 alone.
        clothing.RestoreTexture("Body", TextureProperty, 0);
        Assert.Equal(red, CurrentTexture(0));
        AssertColor(Color.green, CurrentTexture(1));
        clothing.RestoreTexture("Body", TextureProperty, 1);
        Assert.Equal(blue, CurrentTexture(1));
        Assert.Empty(clothing.blendRTs);

        // None of these three calls has anything to paint: slot 2 is past the last material, no
        // emission map was set, and no part is called "Nobody". Each must return without an
        // exception and without keeping a texture.
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(Color.green), false, 2, 1);
        clothing.CombineTexture("Body", "_EmissionMap", CreateTexture(Color.green), false, 0, 1);
        clothing.CombineTexture("Nobody", TextureProperty, CreateTexture(Color.green), false, 0, 1);
        Assert.Empty(clothing.blendRTs);
    }

    [Fact]
    public void NormalMapsAreCombined()
    {
        // Derives z so that the vector has length 1, then maps the range -1 to 1 onto 0 to 1. For
        // example, (0.5, 0) becomes about (0.75, 0.5, 0.93). The sum of the squares of x and y
        // must not exceed 1.
        Vector3 EncodeNormal(float x, float y) => new Vector3(x, y, MathF.Sqrt(1f - x * x - y * y)) * 0.5f + Vector3.one * 0.5f;
        Texture2D CreateNormalMap(Vector3 n) => CreateTexture(new(n.x, n.y, n.z), GraphicsFormat.R8G8B8A8_UNorm);

        body.material!.SetTexture("_BumpMap", CreateNormalMap(EncodeNormal(0.5f, 0f)));
        clothing.CombineTexture("Body", "_BumpMap", CreateNormalMap(EncodeNormal(0f, 0.5f)), true, 0, 1);
        Color combinedNormal = PixelOf(body.material.GetTexture("_BumpMap")!, 1, 1);
        // One map tilts along x and the other equally along y, so red and green must match. Plain
        // averaging would give (0.75 + 0.5) / 2 = 0.625 for both, which the limit of 0.7 rules
        // out.
        Assert.Equal(combinedNormal.r, combinedNormal.g, 0.01f);
        Assert.True(combinedNormal.r > 0.7f && combinedNormal.b > 0.7f, combinedNormal.ToString());
    }

    /// <summary>The next mesh with the same name starts with its original texture.</summary>
    [Fact]
    public void PaintedTextureIsReleasedWithItsMesh()
    {
        // The second pass uses the same names with new objects. It would fail if the helper still
        // remembered the texture or material of the first coat.
        for (int i = 0; i < 2; i++)
        {
            var coat = new SceneObject("Model");
            SkinnedMeshRenderer renderer = AddPart("Coat");
            renderer.transform.SetParent(coat.transform);
            Texture originalTexture = renderer.sharedMaterial!.GetTexture(TextureProperty)!;
            clothing.CombineMesh(coat, "coat");
            clothing.CombineTexture("Coat", TextureProperty, CreateTexture(Color.green), false, 0, 1);
            Assert.NotEqual(originalTexture, renderer.sharedMaterial.GetTexture(TextureProperty));
            clothing.RestoreTexture("Coat", TextureProperty, 0);
            Assert.Equal(originalTexture, renderer.sharedMaterial.GetTexture(TextureProperty));
            // Paints again so that RemoveMesh meets a texture that was not restored beforehand.
            clothing.CombineTexture("Coat", TextureProperty, CreateTexture(Color.green), false, 0, 1);
            clothing.RemoveMesh("coat");
            Assert.Empty(clothing.blendRTs);
        }
    }

    /// <summary>
    /// Textures that are painted over or restored return to the pool. A material that still used one would show the texture of
    /// another character.
    /// </summary>
    [Fact]
    public void PaintedTextureIsUpdatedOnReplacedMaterials()
    {
        Texture red = CurrentTexture(0);
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(Color.green), false, 0, 1);
        Material?[] originalMaterials = body.materials;

        // The replacement material shows the texture of the replaced material.
        body.sharedMaterials = [new(originalMaterials[0]!), originalMaterials[1]];
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(Color.blue), false, 0, 1);
        // The replaced material is no longer on the renderer but must receive the new paint too,
        // because the green texture it showed has been given up.
        AssertColor(Color.blue, originalMaterials[0]!.GetTexture(TextureProperty)!);
        clothing.RestoreTexture("Body", TextureProperty, 0);
        Assert.Equal((red, red), (CurrentTexture(0), originalMaterials[0]!.GetTexture(TextureProperty)));

        // The second material is removed from the renderer. Restoring its texture must not affect the remaining material.
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(Color.green), false, 1, 1);
        // Keeps only the material from slot 1, which thereby moves to slot 0. The restore below
        // therefore names an index that the renderer no longer has.
        body.materials = [body.materials[1]];
        clothing.RestoreTexture("Body", TextureProperty, 1);
        // The textures made by this class are of type Texture2D, so the type tells an original
        // from a painted texture.
        Assert.IsType<Texture2D>(CurrentTexture(0));
        body.sharedMaterials = originalMaterials;

        clothing.CombineTexture("Body", TextureProperty, CreateTexture(Color.green), false, 0, 1);
        // The copied material takes over the painted texture without the helper being told.
        // Destroying the helper must still put red back on it.
        body.sharedMaterial = new(body.sharedMaterial!);
        Engine.Object.DestroyImmediate(clothing);
        Assert.Equal(red, CurrentTexture(0));
    }

    /// <summary>
    /// Adding a material must not change which material is painted, even if the added material is the one that combines textures.
    /// </summary>
    [Fact]
    public void AddedMaterialDoesNotShiftPaintedMaterial()
    {
        Texture blue = CurrentTexture(1);
        MaterialHelper materialHelper = hero.AddComponent<VoskEngine.MaterialHelper>();
        materialHelper.AddMaterial(VoskEngine.CharacterMeshHelper.blendTexturePath, index: 0);
        Assert.Equal(3, body.sharedMaterials.Length);
        // Index 0 means the first of the part's own materials, although the added material has
        // pushed it to slot 1 of 3.
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(Color.green), false, 0, 1);
        materialHelper.RemoveMaterial(VoskEngine.CharacterMeshHelper.blendTexturePath);
        AssertColor(Color.green, CurrentTexture(0));
        Assert.Equal(blue, CurrentTexture(1));
    }

    [Fact]
    public void CopyKeepsPaintedTextureUntilRestored()
    {
        Texture red = CurrentTexture(0);
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(Color.green), false, 0, 1);
        // The copy is made while green is showing, so both characters refer to a painted texture
        // from here on. Repainting the first must not change or recycle what the copy shows.
        SceneObject copy = Engine.Object.Instantiate(hero);
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(Color.blue), false, 0, 1);
        // This call could reuse a texture that was returned to the pool by mistake.
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(Color.white), false, 1, 1);
        Material copiedMaterial = copy.GetComponentInChildren<Renderer>()!.sharedMaterials[0]!;
        AssertColor(Color.green, copiedMaterial.GetTexture(TextureProperty)!);
        // The copy's own helper must know the original texture, although the painting was done
        // through the other helper.
        copy.GetComponent<VoskEngine.CharacterMeshHelper>()!.RestoreTexture("Body", TextureProperty, 0);
        Assert.Equal(red, copiedMaterial.GetTexture(TextureProperty));
        AssertColor(Color.blue, CurrentTexture(0));
    }

    /// <summary>
    /// A texture must also be painted on the original material while another material replaces it. The shared material, which
    /// other characters use, must not change.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void TemporarilyReplacedMaterialIsPainted(bool showsTexture)
    {
        string replacementPath = VoskEngine.CharacterMeshHelper.blendTexturePath;
        // Must be read before the replacement below, because afterwards slot 0 holds another
        // material.
        Material sharedMaterial = body.sharedMaterials[0]!;
        Texture red = CurrentTexture(0);
        MaterialHelper materialHelper = hero.AddComponent<VoskEngine.MaterialHelper>();
        materialHelper.ReplaceMaterial(replacementPath);
        // Covers both kinds of replacement: one that shows the same texture and must be painted at
        // once, and one that does not, where the paint can only be checked after the original
        // material is back.
        if (showsTexture)
            body.materials[0]!.SetTexture(TextureProperty, red);
        clothing.CombineTexture("Body", TextureProperty, CreateTexture(Color.green), false, 0, 1);
        if (showsTexture)
            AssertColor(Color.green, CurrentTexture(0));
        materialHelper.InitOriginalMaterial();
        materialHelper.RemoveMaterial(replacementPath);
        AssertColor(Color.green, CurrentTexture(0));
        // Painting must have gone to a material of this character's own, so the shared one still
        // has red.
        Assert.Equal(red, sharedMaterial.GetTexture(TextureProperty));
        clothing.RestoreTexture("Body", TextureProperty, 0);
        Assert.Equal(red, CurrentTexture(0));
    }
}
