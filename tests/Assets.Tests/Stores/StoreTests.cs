using Ambrix.AssetBundles;

namespace Assets.Tests.Stores;

public class StoreTests
{
    static readonly byte[] Thousand = Bytes(1000, 1);

    /// <summary>Every kind of writable store, opened on the files "store" and "store.npk" of a folder.</summary>
    public static TheoryData<string> WritableKinds => ["PackedFile", "VirtualFileSystem", "CppVirtualFileSystem"];

    [Theory]
    [MemberData(nameof(WritableKinds))]
    public void MembersAreFoundReadReplacedAndRemovedAcrossReopening(string kind)
    {
        using var folder = new TempFolder();
        string thousand = folder.File("thousand", Thousand);
        string other = folder.File("other", Bytes(70_000, 2));
        string empty = folder.File("empty", []);
        using (var store = Open(kind, folder))
        {
            Assert.Equal(1000, store.AddFile("a", thousand));
            Assert.Equal(70_000, store.AddFile("b", other));
            Assert.Equal(1000, store.AddFile("c", thousand));
            Assert.Equal(0, store.AddFile("e", empty));
            Assert.Equal(70_000, store.AddFile("a", other));
            Assert.True(store.RemoveFile("c"));
            Assert.False(store.RemoveFile("c"));
        }
        using (var store = Open(kind, folder))
        {
            Assert.Equal(Bytes(70_000, 2), store.TryReadFile("a"));
            Assert.Equal(store.TryReadFile("b"), ReadAtOffset(store, "b", 70_000));
            Assert.True(store.Contains("e"));
            Assert.Equal(kind == "VirtualFileSystem" ? [] : null, store.TryReadFile("e"));
            Assert.Equal(kind == "PackedFile" ? "" : HashUtility.FileMD5(other), store.TryGetFileMd5("b"));
            Assert.False(store.Contains("c"));
            Assert.Equal(-1, store.TryGetFileOffset("c"));
            Assert.False(store.TryGetFileOffset("c", out long offset));
            Assert.Equal(0, offset);
            Assert.Null(store.TryReadFile("c"));
            Assert.Equal("", store.TryGetFileMd5("c"));
        }
    }
...
