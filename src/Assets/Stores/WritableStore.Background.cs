using Engine;
using Microsoft.Win32.SafeHandles;
using TamberEngine.Native;

namespace Ambrix.AssetBundles;

public abstract partial class WritableStore
{
    /// <summary>
    /// Copies an open file into the store from any thread. Scripts cannot run there, so this asks no slot, as
    /// <see cref="AddFile"/> may.
    /// </summary>
    [NoVAzaviz]
    public int AddInBackground(string name, SafeFileHandle source) => Add(name, new FSNIStream(source));
}
