/*
 * Packs textures of UI elements into the shared dynamic atlas and checks the drawn pixels, the
 * reference counts and the reuse of space. The constructor enables an atlas of 256 by 256 in the
 * static TextureAtlasManager, and Dispose restores the static settings. PackTexture on an element
 * either moves its texture into the atlas or, if that is impossible, shows it directly. Several
 * tests compare pixels drawn before and after packing, while others inspect subTextures, whose
 * entries are keyed by path, width and height.
 */
using Engine;
using Engine.UI;
using VoskPallad;

namespace GameTests.Atlas;

public sealed class TextureAtlasTests : UITest
{
    const string PackingShader = "Assets/Content/UI/Shader/drawtexture.shader";

    /// <summary>
    /// Supplies the shader used for packing and a texture of 64 by 64, which the display size test
    /// loads by its path.
    /// </summary>
    readonly PackedAssets assets = new(
        (PackingShader, ContentFolder.ReadBytes(PackingShader)),
        ("Assets/Package/a/large.texture", StoredFile.Write(new Texture2D(64, 64)))
    );

    public TextureAtlasTests() => TextureAtlasManager.UsingDynamicTexture(true, 256);

    public override void Dispose()
    {
        MainThread.Claim();
        TextureAtlasManager.UsingDynamicTexture(false, 0);
        // Disabling the dynamic atlas leaves its size unchanged, so the size has to be reset
        // separately.
        TextureAtlasManager.SetTextureAtlas(1024);
        // Runs a frame without elapsed time before the assets are disposed, so that pending work
        // is done while they still exist.
        Frame.Run(0.0);
        assets.Dispose();
        base.Dispose();
    }

    /// <summary>
    /// Compares packed and unpacked textures: enlarged, reduced, in original size and with preserved aspect ratio.
    /// </summary>
    [Fact]
    public void PackedTextureLooksLikeUnpackedOne()
    {
        Texture2D texture = CreateCheckerTexture(40, 30, new(0.9f, 0.3f, 0.2f), new(0.2f, 0.4f, 0.9f, 0.5f));
        (float X, float Y, float Width, float Height)[] rects =
        [
            (-90f, 60f, 40f, 30f),
            (-20f, 60f, 70f, 60f),
            (60f, 60f, 40f, 15f),
            (-80f, -40f, 53f, 30f),
            (-60f, 5f, 110f, 20f),
            (20f, -40f, 100f, 60f),
        ];
        // The first rectangle has the texture's size of 40 by 30; the others stretch or shrink it.
        // The last two are special: one is tiled, and the other keeps its aspect ratio, so it
        // fills only 80 by 60 of its 100 by 60.
        Image[] images = [.. rects.Select(rect => Add<Image>(rect.X, rect.Y, rect.Width, rect.Height))];
        images[^1].preserveAspect = true;
        images[4].type = ImageType.Tiled;
        foreach (Image image in images)
            image.sprite = new(texture, new(0f, 0f, 40f, 30f), Vector2.zero);
        // Must be drawn before any packing, as the reference for the comparison.
        Color[] expectedPixels = DrawAndReadPixels();
        // The adjacent textures in the atlas are bright, so that bleeding becomes visible.
        for (int i = 0; i < 4; i++)
            Add<Image>(0f, 500f, 40f, 30f).PackTexture(CreatePlainTexture(Color.green), $"bright {i}");
        foreach (Image image in images)
            image.PackTexture(texture, "checks");
        Assert.All(images, image => Assert.Same(TextureAtlasManager.instance.textureAtlas.texture2D, image.sprite!.texture));
        // The preferred size must come from the original texture, not from the atlas that the
        // sprite now uses.
        Assert.All(images[..4], image => Assert.Equal((40f, 30f), (image.preferredWidth, image.preferredHeight)));
        AssertSimilar(expectedPixels, DrawAndReadPixels());

        // Raw images have no sprite and need another way to show only a part of the atlas, so the
        // comparison is repeated for them.
        RawImage[] rawImages = [.. rects[..4].Select(rect => Add<RawImage>(rect.X, rect.Y, rect.Width, rect.Height))];
        images[^1].PackTexture(null, "");
        foreach (Image image in images)
            image.sceneObject.SetActive(false);
        foreach (RawImage image in rawImages)
            image.texture = texture;
        expectedPixels = DrawAndReadPixels();
        foreach (RawImage image in rawImages)
            image.sceneObject.AddComponent<RawImageAgent>().PackTexture("checks", texture);
        Assert.All(rawImages, image => Assert.Same(TextureAtlasManager.instance.textureAtlas.texture, image.texture));
        AssertSimilar(expectedPixels, DrawAndReadPixels());
    }

    [Fact]
    public void ElementsShareTextureUntilLastOneIsDestroyed()
    {
        Texture2D red = CreatePlainTexture(Color.red),
            blue = CreatePlainTexture(Color.blue);
        Image first = Add<Image>(-50f, 0f, 40f, 40f),
            second = Add<Image>(50f, 0f, 40f, 40f);
        first.PackTexture(red, "red");
        second.PackTexture(red, "red");
        // Packing the same texture again on the same element must not count twice: two elements,
        // two references.
        second.PackTexture(red, "red");
        TextureAtlas atlas = TextureAtlasManager.instance.textureAtlas;
        SubTextureInfo entry = Assert.Single(atlas.subTextures.Values);
        Assert.Equal((2, new RectInt(0, 0, 16, 16)), (entry.refCount, entry.rect));

        // A copy also references the entry. An object that was never active releases it when it is destroyed.
        Image copy = Engine.Object.Instantiate(second, canvas.transform);
        Assert.Equal(3, entry.refCount);
        SceneObject hidden = new("hidden", active: false);
        hidden.AddComponent<Image>().PackTexture(red, "red");
        Assert.Equal(4, entry.refCount);
        Engine.Object.DestroyImmediate(hidden);
        Engine.Object.DestroyImmediate(second.sceneObject);
        // The count falls from 4 to 3 with the hidden object, to 2 with the second image and to 1
        // here, as the first image changes to blue. Only the copy still uses red.
        first.PackTexture(blue, "blue");
        Assert.Equal(1, entry.refCount);
        // Red is still in use, so blue must get a different place.
        Assert.NotEqual(entry.rect, atlas.subTextures[("blue", 16, 16)].rect);
        Engine.Object.DestroyImmediate(copy.sceneObject);
        Assert.Equal("blue", Assert.Single(atlas.subTextures.Values).path);
        // Removing the red entry must not disturb the blue one.
        Assert.Equal(Color.blue, ColorAt(-50, 0));
    }

    /// <summary>
    /// The element shows neither its previous texture, nor a texture that reuses its atlas space, nor an older texture with the
    /// same path.
    /// </summary>
    [Fact]
    public void ReplacedTextureIsNotShownAgain()
    {
        Image image = Add<Image>(0f, 0f, 40f, 40f);
        image.PackTexture(CreatePlainTexture(Color.red), "a");
        // Path and size are equal but the texture is another one, so the old entry must not be
        // reused.
        image.PackTexture(CreatePlainTexture(Color.blue), "a");
        Assert.Equal(Color.blue, ColorAt(0, 0));
        Texture2D changedTexture = CreatePlainTexture(Color.green);
        image.PackTexture(changedTexture, "a");
        // Now even the texture object is the same and only its pixels differ. Packing it again has
        // to copy them again.
        changedTexture.SetPixels([.. Enumerable.Repeat(Color.white, 256)]);
        changedTexture.Apply();
        image.PackTexture(changedTexture, "a");
        Assert.Equal(Color.white, ColorAt(0, 0));

        Color backgroundColor = ColorAt(100, 0);
        image.PackTexture(null, "gone");
        // May take the space that was just freed. The emptied element must still show the
        // background, not this red.
        Add<Image>(80f, 0f, 10f, 10f).PackTexture(CreatePlainTexture(Color.red), "red");
        Assert.Equal(backgroundColor, ColorAt(0, 0));
        Frame.Run(0.0);
        Assert.Null(image.GetComponent<ImageAgent>());

        // A texture that is too large for the atlas is shown directly.
        image.PackTexture(CreateCheckerTexture(513, 4, Color.green, Color.green), "long");
        Assert.Equal(Color.green, ColorAt(0, 0));
        // The same applies to an element with its own material, which may sample other textures.
        image.material = new(image.material!);
        image.PackTexture(changedTexture, "a");
        Assert.Same(changedTexture, image.sprite!.texture);
    }

    [Fact]
    public void FullAtlasReusesSpaceOfUnusedTextures()
    {
        // Two textures of 120 fit next to each other in 256, a third does not. The atlas therefore
        // holds 2 x 2 = 4 of them, and the fifth is shown directly.
        Image[] images = [.. Enumerable.Range(0, 5).Select(i => Add<Image>(i * 40f - 80f, 0f, 120f, 120f))];
        for (int i = 0; i < 5; i++)
            images[i].PackTexture(CreateCheckerTexture(120, 120, Color.red, Color.red), $"red {i}");
        TextureAtlas atlas = TextureAtlasManager.instance.textureAtlas;
        Assert.Equal(4, atlas.subTextures.Count);
        Assert.NotSame(atlas.texture2D, images[4].sprite!.texture);
        Assert.Equal(Color.red, ColorAt(80, 0));

        // Clearing the sprite directly, without PackTexture, must also release the entry "red 1",
        // whose space "blue" then takes.
        images[1].sprite = null;
        images[4].PackTexture(CreateCheckerTexture(120, 120, Color.blue, Color.blue), "blue");
        // Sorted, because the order of the entries is not part of the test.
        Assert.Equal(["blue", "red 0", "red 2", "red 3"], atlas.subTextures.Values.Select(entry => entry.path).Order());
        Assert.Equal(Color.blue, ColorAt(80, 0));
    }

    [Fact]
    public void ReleasedAtlasIsReplacedByNewOne()
    {
        Image image = Add<Image>(0f, 0f, 40f, 40f);
        image.PackTexture(CreatePlainTexture(Color.red), "red");
        TextureAtlas previousAtlas = TextureAtlasManager.instance.textureAtlas;
        // Changing the size drops the current atlas. Elements that used it show nothing until they
        // are packed again.
        TextureAtlasManager.UsingDynamicTexture(true, 4096);
        Color backgroundColor = ColorAt(100, 0);
        Assert.Equal(backgroundColor, ColorAt(0, 0));
        image.PackTexture(CreatePlainTexture(Color.blue), "red");
        TextureAtlas atlas = TextureAtlasManager.instance.textureAtlas;
        Assert.NotSame(previousAtlas, atlas);
        // The size of 4096 was requested, but the texture is limited to 2048.
        Assert.Equal((2048, 1), (atlas.texture.width, atlas.subTextures.Count));
        Frame.Run(0.0);
        Assert.Equal(Color.blue, ColorAt(0, 0));

        // A second manager must report a problem and leave the first one with its atlas in charge.
        TextureAtlasManager.instance.sceneObject.AddComponent<TextureAtlasManager>();
        Assert.Contains("已存在", TakeProblem());
        Frame.Run(0.0);
        Assert.Same(atlas, TextureAtlasManager.instance.textureAtlas);
        TextureAtlasManager.UsingDynamicTexture(false, 64);
        // Disabling ignores the size of 64, and atlasSize keeps the requested 4096, not the
        // limited 2048.
        Assert.Equal((false, 4096), (TextureAtlasManager.IsUsingDynamicTexture(), TextureAtlasManager.atlasSize));
    }

    [Fact]
    public void PersistentScreenKeepsTexturesAfterSceneUnloads()
    {
        Add<Image>(0f, 0f, 40f, 40f).PackTexture(CreatePlainTexture(Color.red), "red");
        // The canvas survives the destruction of the scene's root objects, and its texture stays
        // visible only if the atlas survives as well.
        Engine.Object.DontDestroyOnLoad(canvas.sceneObject);
        Array.ForEach(SceneManager.activeScene.GetRootObjects(), Engine.Object.Destroy);
        Frame.Run(0.0);
        Assert.Equal(Color.red, ColorAt(0, 0));
    }

    /// <summary>
    /// If the display size of an element changes, its texture must be packed again in this size. Otherwise, an enlarged texture
    /// would be blurred.
    /// </summary>
    [Fact]
    public void TextureIsPackedAgainWhenItsDisplaySizeChanges()
    {
        // With the reference size equal to the screen, the canvas starts at scale 1. Doubling the
        // screen doubles the display size of its elements.
        canvas.referenceSize = new(Width, Height);
        DrawFrame();
        Image panel = Add<Image>(0f, 0f, 100f, 100f);
        // A panel that is about to appear may have a scale of zero. The texture must still be
        // packed at 32, not at size 0.
        panel.transform.localScale = Vector3.zero;
        RawImage image = Add<RawImage>(0f, 0f, 32f, 32f, panel);
        TextureAtlasManager.UseDynamicTexture = true;
        image.PackTexture("a/large.texture");
        TextureAtlas atlas = TextureAtlasManager.instance.textureAtlas;
        WaitFor(32);
        Resize(2 * Width, 2 * Height);
        WaitFor(64);
        Resize(Width, Height);
        WaitFor(32);
        // For example, an animation enlarges the element when it appears.
        image.transform.localScale = new(1.5f, 1.5f, 1f);
        WaitFor(48);
        // Scales of parents count too: 32 x 1.5 x 1.25 = 60.
        panel.transform.localScale = new(1.25f, 1.25f, 1f);
        WaitFor(60);

        // Repacking may take several frames, so this polls. SingleOrDefault throws if there are
        // two entries, so the old size must be released by the time the new one is visible here;
        // an empty atlas just means waiting on.
        void WaitFor(int size) => PackedAssets.RunUntil(() => atlas.subTextures.Values.SingleOrDefault()?.rect.width == size);
    }

    static Texture2D CreatePlainTexture(Color color) => CreateCheckerTexture(16, 16, color, color);

    /// <summary>
    /// Squares of 5 pixels alternate. For a width of 40, index 45 is x = 5, y = 1, which gives 1 +
    /// 0, an odd sum and thus the second color. With equal colors the texture is plain.
    /// </summary>
    static Texture2D CreateCheckerTexture(int width, int height, Color firstColor, Color secondColor)
    {
        var texture = new Texture2D(width, height);
        texture.SetPixels([
            .. Enumerable
                .Range(0, width * height)
                .Select(i => (i % width / 5 + i / width / 5) % 2 == 0 ? firstColor : secondColor),
        ]);
        texture.Apply();
        return texture;
    }

    /// <summary>
    /// Reads only the second frame, so changes that take effect during the first one are included.
    /// </summary>
    static Color[] DrawAndReadPixels()
    {
        DrawFrame();
        return PixelsOf(DrawFrame());
    }

    /// <summary>
    /// The largest distance of a single pixel over all four channels counts, so a small local
    /// defect is not averaged away. The tolerance of 0.02 allows for rounding and filtering.
    /// </summary>
    static void AssertSimilar(Color[] expected, Color[] actual)
    {
        float maxDifference = 0f;
        for (int i = 0; i < expected.Length; i++)
            maxDifference = MathF.Max(maxDifference, ((Vector4)(expected[i] - actual[i])).magnitude);
        Assert.InRange(maxDifference, 0f, 0.02f);
    }
}
