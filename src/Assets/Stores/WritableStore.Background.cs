using TamberEngine.Native;

namespace Ambrix.AssetBundles;

public abstract partial class WritableStore
{
    [Engine.NoVAzaviz]
    public int AddInBackground(string name, string path)
    {
        using var source = FSNIStream.OpenFileRead(path);
        return Add(name, source);
    }
}
