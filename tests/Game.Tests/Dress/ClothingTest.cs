using Engine;
using EngineTests.Rendering;

namespace GameTests.Dress;

/// <summary>The base class for tests with a character that can wear clothes. Packs the materials that combine textures.</summary>
public abstract class ClothingTest : DrawingTest
{
    protected readonly SceneObject hero;
    readonly PackedAssets assets;

    protected ClothingTest()
    {
        assets = new(ReadMaterialFile("BlendTexture"), ReadMaterialFile("BlendNormal"));
        hero = new("Hero");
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

    static (string, string) ReadMaterialFile(string name)
    {
        string path = $"Assets/Content/Actor/Common/CommonMat/{name}.mat";
        return (path, File.ReadAllText(Path.Combine(AppContext.BaseDirectory, "content", path)));
    }
}
