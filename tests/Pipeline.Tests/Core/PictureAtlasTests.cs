/*
 * Places plain colored pictures in a 64 x 64 atlas and checks their rectangles, their pixels and
 * the case of too many pictures.
 */
using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Core;

public class PictureAtlasTests : DrawingTest
{
    static readonly Color[] colors = [Color.red, Color.green, Color.blue, Color.white, Color.black];

    /// <summary>
    /// Place fills this: entry i belongs to picture i, with the size in x and y and the offset in z
    /// and w, as fractions of the atlas.
    /// </summary>
    readonly List<Vector4> places = [];
    readonly PictureAtlas atlas;

    /// <summary>
    /// Created here because the base constructor must first make this thread the main thread.
    /// </summary>
    public PictureAtlasTests() => atlas = new("Test", new(64, 64), GraphicsFormat.R8G8B8A8_UNorm, "full");

    static AtlasPicture Picture(int user, int size)
    {
        var texture = new Texture2D(size, size, GraphicsFormat.R8G8B8A8_UNorm);
        texture.SetPixels([.. Enumerable.Repeat(colors[user % colors.Length], size * size)]);
        return new(user, texture);
    }

    /// <summary>
    /// Place may reorder the list, so callers identify a picture by its User and not by its former
    /// index.
    /// </summary>
    void Place(List<AtlasPicture> pictures) => Run(commands => atlas.Place(commands, pictures, places));

    /// <summary>The atlas has room for four of them at their own size.</summary>
    [Fact]
    public void AllShrinkUntilTheyFitAndGrowAgain()
    {
        List<AtlasPicture> pictures = [.. Enumerable.Range(0, 5).Select(static i => Picture(i, 32))];
        Place(pictures);
        Assert.Equal(5, places.Count);
        for (int i = 0; i < 5; i++)
        {
            var (x, y) = (places[i].z + places[i].x * 0.5f, places[i].w + places[i].y * 0.5f);
            Assert.Equal(colors[pictures[i].User], PixelOf(atlas.Texture, (int)(x * 64f), (int)(y * 64f)));
        }
        float shrunk = places[0].x;
        // Alone, the picture gets back its own size, twice the shrunk side.
        Place([pictures[2]]);
        Assert.Equal(2f, places[0].x / shrunk, 0.1f);
    }

    [Fact]
    public void TheLargestComeFirstAndWhatDoesNotFitHasNoPlace()
    {
        // At their own size they need 300 * 16 + 64 = 4864 of 4096 pixels. Only 256 of the 301 get
        // a place.
        List<AtlasPicture> pictures = [.. Enumerable.Range(0, 300).Select(static i => Picture(i, 4)), Picture(300, 8)];
        Place(pictures);
        Assert.Equal("full", TakeProblem());
        Assert.Equal((300, 256), (pictures[0].User, places.Count));
    }
}
