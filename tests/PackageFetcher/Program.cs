using Ambrix.AssetBundles;
using Engine;
using VOSKKaldor;

// Downloads a complete package and exits with code 0 if all its files are present:
//
//     PackageFetcher LIST-URL DIRECTORY [STORE]
//
// The package creates its own subdirectory in DIRECTORY. If STORE is specified, bundles are added to that store.
MainThread.Claim();
KaldorManager.Init("tests", "", "", "CN", "");
KaldorDownloaderWrapper package = KaldorManager.CreateDownloader("AllRes", 0, "package", args[1], "", false);
if (args is [_, _, string store])
    package.downloader!.SetFileSystem(new CppVirtualFileSystem(store, store + ".npk"));
int? status = null;
package.downloader!.OnInitFail += (code, _) => status = code;
package.SetBatchEndCB((_, _, _, end, _) => status = end);
KaldorManager.StartDownload(package.kvexId, args[0], null, null, null);
for (; status is null; Thread.Sleep(1))
    KaldorManager.SyncUpdate();
Console.WriteLine(status);
return status == -3 ? 0 : 1;
