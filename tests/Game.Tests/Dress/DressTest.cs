using Engine;
using EngineTests.Rendering;

namespace GameTests.Dress;

/// <summary>Base of tests with a character that can be dressed, and the materials that its textures are painted with.</summary>
public abstract class DressTest : DrawingTest
{
    protected readonly SceneObject hero;
    readonly PackedAssets assets;

    protected DressTest()
    {
        assets = new(Packed("BlendTexture"), Packed("BlendNormal"));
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

    static (string, string) Packed(string name)
    {
        string path = $"Assets/Content/Actor/Common/CommonMat/{name}.mat";
        return (path, File.ReadAllText(Path.Combine(AppContext.BaseDirectory, "content", path)));
    }
}
