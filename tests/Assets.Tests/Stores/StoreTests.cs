/*
 * Exercises the writable stores on real files in a temporary directory: adding, replacing,
 * removing, reopening, concurrent use and loss of the files. The first test runs against three
 * store types through OpenStore, while the others construct one type directly, mostly PackedFile.
 * A typical test writes source files into the folder, adds them to the store by path, and then
 * checks the members through the same object, through a reopened one, or in the raw data file.
 * Reopening matters wherever a result must have reached the disk and not only the memory of the
 * object.
 */
using System.Diagnostics;
using Ambrix.AssetBundles;
using Engine;
using Tests;

namespace Assets.Tests.Stores;

/// <summary>
/// Tests the common behavior and the differences of the writable stores. Their files are "store" and "store.npk" in a
/// directory.
/// </summary>
public class StoreTests
{
    /// <summary>
    /// xUnit creates a new instance for each test case, so the claim is repeated before every one,
    /// on whichever thread constructs it.
    /// </summary>
    public StoreTests() => MainThread.Claim();

    /// <summary>
    /// The cases are type names because each test opens its stores in its own folder. A name
    /// without an arm of its own in OpenStore would end in the default arm and test
    /// CppVirtualFileSystem again.
    /// </summary>
    public static TheoryData<string> WritableTypes =>
        [nameof(PackedFile), nameof(VirtualFileSystem), nameof(CppVirtualFileSystem)];

    [Theory]
    [MemberData(nameof(WritableTypes))]
    public void MembersAreAddedReplacedRemovedAndReadAgain(string type)
    {
        using var folder = new TempDirectory();
        byte[] small = TestData.Bytes(1000, 1);
        byte[] large = TestData.Bytes(300_000, 2);
        string smallPath = folder.WriteFile("small", small);
        string largePath = folder.WriteFile("large", large);
        using (WritableStore store = OpenStore(type, folder))
        {
            Assert.Equal(1000, store.AddFile("a", smallPath));
            Assert.Equal(300_000, store.AddFile("b", largePath));
            Assert.Equal(1000, store.AddFile("c", smallPath));
            Assert.Equal(0, store.AddFile("empty", folder.WriteFile("nothing", [])));
            // The replacement is 300 times as large as the old content, so it cannot fit into the
            // old block of "a".
            Assert.Equal(300_000, store.AddFile("a", largePath));
            Assert.True(store.RemoveFile("c"));
            Assert.False(store.RemoveFile("c"));
        }
        // A second object has to rebuild its knowledge from the files, which shows that the
        // changes above were stored.
        using (WritableStore store = OpenStore(type, folder))
        {
            Assert.Equal(large, store.TryReadFile("a"));
            Assert.Equal(large, store.TryReadFile("b"));
            // The content lies in the data file unchanged and in one piece, so code that knows
            // only path and offset can read it.
            Assert.Equal(large, ReadAt(store.GetStorePath(), store.TryGetFileOffset("b"), large.Length));
            Assert.True(store.Contains("empty"));
            // The types differ here: an empty member exists in all three, but only
            // VirtualFileSystem returns an empty array for it. The other two return null, as for a
            // missing member, so only Contains tells the cases apart.
            Assert.Equal(type == nameof(VirtualFileSystem) ? [] : null, store.TryReadFile("empty"));
            // PackedFile reports no digest even for a member that exists, while the other two
            // report the MD5 of the content.
            Assert.Equal(type == nameof(PackedFile) ? "" : HashUtility.BytesMD5(large), store.TryGetFileMd5("b"));

            Assert.False(store.Contains("c"));
            Assert.Null(store.TryReadFile("c"));
            Assert.Equal("", store.TryGetFileMd5("c"));
            // The two overloads signal a missing member differently: one returns -1, the other
            // returns false and sets the offset to 0, which is also the valid offset of a first
            // member.
            Assert.Equal(-1, store.TryGetFileOffset("c"));
            Assert.False(store.TryGetFileOffset("c", out long offset));
            Assert.Equal(0, offset);
        }
        // The same reader must open the files of each type, so a change to the table of one type
        // alone would fail here.
        using var readOnly = new ReadOnlyFile(folder["store"]);
        Assert.Equal(large, readOnly.TryReadFile("a"));
        Assert.Equal(
            "ReadonlyFile CanNot AddFile x",
            Assert.Throws<NotImplementedException>(() => readOnly.RemoveFile("x")).Message
        );
    }

    /// <summary>
    /// A free block is used only for a member of exactly its size. "a" and "b" leave free blocks at
    /// 0 and 1000; the 999 bytes fit neither exactly and go to the end at 2000, and the two later
    /// members of 1000 bytes fill the gaps. The file therefore ends at 2000 + 999 = 2999.
    /// </summary>
    [Fact]
    public void FreeBlockIsReusedForMemberOfSameSize()
    {
        using var folder = new TempDirectory();
        using var store = new PackedFile(folder["store"]);
        store.AddFile("a", folder.WriteFile("a", TestData.Bytes(1000, 1)));
        store.AddFile("b", folder.WriteFile("b", TestData.Bytes(1000, 2)));
        store.RemoveFile("a");
        store.RemoveFile("b");
        store.AddFile("other size", folder.WriteFile("c", TestData.Bytes(999, 3)));
        store.AddFile("same size", folder.WriteFile("d", TestData.Bytes(1000, 4)));
        store.AddFile("same size too", folder.WriteFile("e", TestData.Bytes(1000, 5)));
        Assert.Equal(2000, store.TryGetFileOffset("other size"));
        // Which of the two blocks is taken first is left open, hence the sorting.
        Assert.Equal([0, 1000], new[] { store.TryGetFileOffset("same size"), store.TryGetFileOffset("same size too") }.Order());
        Assert.Equal(2999, new FileInfo(store.GetStorePath()).Length);
    }

    [Fact]
    public void FailedAdditionDoesNotGrowStore()
    {
        // The operating system reports a size of one page for this file, but it contains only a few bytes.
        const string ShorterThanReported = "/sys/class/net/lo/mtu";
        using var folder = new TempDirectory();
        using var store = new PackedFile(folder["store"]);
        store.AddFile("a", folder.WriteFile("a", TestData.Bytes(1000, 1)));
        // Several attempts are needed to expose a leak, because a single one could not show
        // whether its space is used again.
        for (int attempt = 0; attempt < 3; attempt++)
            Assert.Equal(-1, store.AddFile("b", ShorterThanReported));
        Assert.Equal(1000, new FileInfo(store.GetStorePath()).Length);
        // The table has a header and records of 256 bytes each. One record belongs to "a" and one
        // is shared by the failed attempts; a new record per attempt would give 5 * 256.
        Assert.Equal(3 * 256, store.TableFileSize);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void BlockOfOpenBundleIsNotOverwritten(bool isReplaced)
    {
        using var folder = new TempDirectory();
        using var store = new PackedFile(folder["store"]);
        // Both texts have five letters, so the bundles are alike in size and the block of the
        // first would suit the second once it is free.
        string first = folder.WriteFile("first", BundleFile.Write([("a.txt", "first"u8.ToArray())]));
        string other = folder.WriteFile("other", BundleFile.Write([("a.txt", "other"u8.ToArray())]));
        store.AddFile("bundle", first);
        AssetBundle bundle = AssetBundle.LoadFromFile(store.GetStorePath(), (ulong)store.TryGetFileOffset("bundle"))!;
        if (!isReplaced)
            store.RemoveFile("bundle");
        // With isReplaced, each addition replaces an existing member; otherwise the first one
        // follows a removal. Both ways release the block that the open bundle still reads.
        for (int i = 0; i < 3; i++)
            store.AddFile("bundle", other);
        // The asset is loaded only now, after the additions, so an overwritten block would show up
        // as "other" or as a failed load.
        Assert.Equal("first", bundle.LoadAsset<TextAsset>("a")!.text);
        bundle.Unload(true);
        long size = new FileInfo(store.GetStorePath()).Length;
        store.AddFile("more", other);
        // Once the bundle is unloaded, a free block of this size exists, and the store has to fill
        // it instead of growing.
        Assert.Equal(size, new FileInfo(store.GetStorePath()).Length);
    }

    [Fact]
    public void MembersOutsideManifestAreRemoved()
    {
        using var folder = new TempDirectory();
        string file = folder.WriteFile("file", TestData.Bytes(10, 1));
        using (var store = new PackedFile(folder["store"]))
        {
            foreach (string name in new[] { "a", "b", "c" })
                store.AddFile(name, file);
            // The empty member shows that the manifest decides by name and not by content. The
            // unknown name below must be tolerated.
            store.AddEmptyFile("d");
            store.RemoveFilesByManifest(["b", "d", "unknown"]);
        }
        using var reopened = new PackedFile(folder["store"]);
        Assert.Equal(["b", "d"], new[] { "a", "b", "c", "d" }.Where(reopened.Contains));
    }

    /// <summary>
    /// The first case is one character above the limit of 200. The second is short, so that only
    /// its character can be the reason for the rejection.
    /// </summary>
    [Theory]
    [InlineData(201, 'a', "[TamberEngine]: Cannot write string longer than 200")]
    [InlineData(3, 'é', "[TamberEngine]: Cannot write string with non-ASCII code")]
    public void InvalidNameIsRejectedWithoutChange(int length, char character, string message)
    {
        using var folder = new TempDirectory();
        using var store = new PackedFile(folder["store"]);
        string file = folder.WriteFile("file", TestData.Bytes(10, 1));
        ArgumentException error = Assert.Throws<ArgumentException>(() => store.AddFile(new string(character, length), file));
        Assert.Equal(message, error.Message);
        // The name has to be checked before content is written, otherwise the data file would
        // already hold the 10 bytes. The addition below proves that 200 characters are allowed and
        // that the store still works after the error.
        Assert.Equal(0, new FileInfo(store.GetStorePath()).Length);
        Assert.Equal(10, store.AddFile(new string('a', 200), file));
    }

    /// <summary>
    /// After Dispose, changes throw but reads behave as if the store were empty, so a reader cannot
    /// distinguish a closed store from a missing member.
    /// </summary>
    [Fact]
    public void ClosedStoreRejectsChanges()
    {
        using var folder = new TempDirectory();
        var store = new PackedFile(folder["store"]);
        string file = folder.WriteFile("file", TestData.Bytes(10, 1));
        store.AddFile("a", file);
        store.Dispose();
        Assert.Contains("has been closed", Assert.Throws<ObjectDisposedException>(() => store.AddFile("b", file)).Message);
        Assert.Null(store.TryReadFile("a"));
        Assert.Equal(0, store.TableFileSize);
    }

    /// <summary>
    /// A script may initialize everything again after a patch and open the store before the old object is closed.
    /// </summary>
    [Fact]
    public void StoresOpenedRepeatedlySeeEachOthersChanges()
    {
        using var folder = new TempDirectory();
        var stores = new List<PackedFile>();
        var expected = new Dictionary<string, byte[]>();
        // The fixed seed makes a failure repeatable. It also determines how many stores are open
        // after the loop.
        var random = new System.Random(1);
        for (int i = 0; i < 300; i++)
        {
            // About one step in twenty opens a further object on the same files, and a similar
            // share closes one. At least one always stays open, so the choice below has a
            // candidate.
            if (stores.Count == 0 || random.Next(20) == 0)
                stores.Add(new(folder["store"]));
            else if (stores.Count > 1 && random.Next(20) == 0)
            {
                int closedIndex = random.Next(stores.Count);
                stores[closedIndex].Dispose();
                stores.RemoveAt(closedIndex);
            }
            PackedFile store = stores[random.Next(stores.Count)];
            Assert.True(store.CanWrite);
            string name = $"{random.Next(10)}";
            // Two lengths make members compete for freed blocks of equal size, and the seed i
            // gives each step its own bytes, so stale content is noticed.
            byte[] content = TestData.Bytes(1000 + random.Next(2), i);
            // Each step toggles a member: if "3" is present it is removed, and the next step that
            // draws "3" adds it with new content.
            if (expected.Remove(name))
                // This object may not know the latest changes of other objects yet, and reads them here.
                Assert.True(store.RemoveFile(name));
            else
                store.AddFile(name, folder.WriteFile("source", expected[name] = content));
            // The object that made the change must return the current content of all members,
            // including those that other objects added.
            Assert.All(expected, member => Assert.Equal(member.Value, store.TryReadFile(member.Key)));
        }
        string file = folder.WriteFile("source", TestData.Bytes(1000, 1));
        // Two objects write in parallel to the same files. This needs at least two stores left
        // open by the loop, so check it when changing the seed or the number of steps.
        Parallel.For(0, 100, i => Assert.Equal(1000, stores[i % 2].AddFile($"further{i}", file)));
        stores.ForEach(store => store.Dispose());
        using var reopened = new PackedFile(folder["store"]);
        // A removed name yields null from the dictionary, which equals the null that TryReadFile
        // returns for a missing member.
        Assert.All(Enumerable.Range(0, 10), i => Assert.Equal(expected.GetValueOrDefault($"{i}"), reopened.TryReadFile($"{i}")));
        Assert.All(Enumerable.Range(0, 100), i => Assert.True(reopened.Contains($"further{i}")));
    }

    [Fact]
    public void ReopenedStoreReadsReplacedFiles()
    {
        using var folder = new TempDirectory();
        string file = folder.WriteFile("file", TestData.Bytes(1000, 1));
        using (var other = new PackedFile(folder["other"]))
            other.AddFile("new", file);
        // This object stays open while its files are replaced, so the one opened later must not
        // take over its outdated list of members.
        using var previous = new PackedFile(folder["store"]);
        previous.AddFile("old", file);
        foreach (string extension in new[] { "", ".npk" })
            AssetPathHelper.CopyAssetPath(folder["other" + extension], folder["store" + extension], overwrite: true);
        using var store = new PackedFile(folder["store"]);
        Assert.Equal(1000, store.AddFile("newer", file));
        Assert.Equal(["new", "newer"], new[] { "old", "new", "newer" }.Where(store.Contains));
    }

    /// <summary>The data file keeps its length, because the offsets of the other members do not change.</summary>
    [Fact]
    public void RemovedMemberFreesDiskSpace()
    {
        const int Size = 1 << 20;
        using var folder = new TempDirectory();
        using var store = new PackedFile(folder["store"]);
        string file = folder.WriteFile("file", TestData.Bytes(Size, 1));
        store.AddFile("a", file);
        store.AddFile("b", file);
        store.RemoveFile("a");
        // Both members occupy about 2 MiB, and about 1 MiB after the removal; the limit lies
        // halfway to allow for rounding by the file system. The test waits because the space may
        // be released after RemoveFile returns.
        Waiting.Until(() => DiskUsage(store.GetStorePath()) < 1.5 * Size, () => { });
        Assert.Equal(TestData.Bytes(Size, 1), store.TryReadFile("b"));
        store.AddFile("c", file);
        Assert.Equal(TestData.Bytes(Size, 1), store.TryReadFile("c"));
        // "c" has the size of the freed block and fills it, so the length is still that of two
        // members.
        Assert.Equal(2 * Size, new FileInfo(store.GetStorePath()).Length);
    }

    /// <summary>On a full disk, the journal cannot be created. Here a directory blocks its path.</summary>
    [Fact]
    public void RemovalNeedsNoDiskSpace()
    {
        using var folder = new TempDirectory();
        using (var store = new PackedFile(folder["store"]))
            store.AddFile("a", folder.WriteFile("file", TestData.Bytes(1000, 1)));
        // CreateDirectory throws if a file has this path, so the closed store must not have left
        // its journal behind.
        Directory.CreateDirectory(folder["store.writing.lock"]);
        using (var store = new PackedFile(folder["store"]))
            Assert.True(store.RemoveFile("a"));
        using var reopened = new PackedFile(folder["store"]);
        Assert.False(reopened.Contains("a"));
    }

    /// <summary>
    /// Another client may delete the files of an open store. Members that are added afterwards must not be lost.
    /// </summary>
    [Fact]
    public void MembersAddedAfterFileDeletionAreKept()
    {
        using var folder = new TempDirectory();
        byte[][] contents = [.. Enumerable.Range(0, 4).Select(i => TestData.Bytes(50_000, i))];
        string[] paths = [.. contents.Select((content, i) => folder.WriteFile($"{i}", content))];
        // The store has a directory of its own, because the thread deletes every file there and
        // the sources must survive.
        string stores = Directory.CreateDirectory(folder["stores"]).FullName;
        using var store = new PackedFile(Path.Combine(stores, "store"));
        bool isDeleting = true;
        var deletionThread = new Thread(() =>
        {
            for (int i = 0; i < 50; i++)
            {
                Thread.Yield();
                foreach (string file in Directory.GetFiles(stores))
                    File.Delete(file);
            }
            Volatile.Write(ref isDeleting, false);
        });
        deletionThread.Start();
        Parallel.For(
            0,
            contents.Length,
            i =>
            {
                while (Volatile.Read(ref isDeleting))
                {
                    store.AddFile($"{i}", paths[i]);
                    byte[]? read = store.TryReadFile($"{i}");
                    // The files may vanish between the two calls, so null is accepted, but wrong
                    // or partial content is not.
                    Assert.True(read is null || read.AsSpan().SequenceEqual(contents[i]));
                }
            }
        );
        deletionThread.Join();
        // The thread has ended, so nothing deletes these members any more, and each must be found
        // after reopening.
        for (int i = 0; i < contents.Length; i++)
            store.AddFile($"{i}", paths[i]);
        store.Dispose();
        using var reopened = new PackedFile(Path.Combine(stores, "store"));
        Assert.All(contents, (content, i) => Assert.Equal(content, reopened.TryReadFile($"{i}")));
    }

    [Fact]
    public void MemberIsCopiedCompletelyOrNotAtAll()
    {
        using var folder = new TempDirectory();
        byte[] content = TestData.Bytes(5000, 1);
        using var store = new CppVirtualFileSystem(folder["store"], folder["store.npk"]);
        store.AddFile("a", folder.WriteFile("a", content));
        Assert.True(store.TryCopyFile("a", folder["copy"]));
        Assert.Equal(content, File.ReadAllBytes(folder["copy"]));
        Assert.False(store.TryCopyFile("unknown", folder["none"]));
        Assert.False(store.TryCopyFile("a", folder.Path));
        // The table still promises 5000 bytes but the data file holds only 100. The copy must fail
        // and leave no partial file behind.
        File.WriteAllBytes(store.GetStorePath(), content[..100]);
        Assert.False(store.TryCopyFile("a", folder["none"]));
        Assert.False(File.Exists(folder["none"]));
    }

    [Fact]
    public void MembersAreReadableDuringConcurrentChanges()
    {
        using var folder = new TempDirectory();
        using var store = new PackedFile(folder["store"]);
        // Members with even and odd numbers have different sizes, so four members at a time
        // compete for the same freed blocks.
        byte[][] contents = [.. Enumerable.Range(0, 8).Select(i => TestData.Bytes(20_000 + i % 2, i))];
        string[] paths = [.. contents.Select((content, i) => folder.WriteFile(i.ToString(), content))];
        Parallel.For(
            0,
            400,
            i =>
            {
                int member = i % contents.Length;
                // Another thread may remove the member between the two calls, so the result of
                // RemoveFile is not checked.
                if (i % 3 == 0 && store.Contains($"{member}"))
                    store.RemoveFile($"{member}");
                else
                    store.AddFile($"{member}", paths[member]);
                // The neighbor is read while other threads may replace or remove it. For i = 9,
                // member 1 is removed if present and member 2 is read.
                int other = (i + 1) % contents.Length;
                byte[]? read = store.TryReadFile($"{other}");
                Assert.True(read is null || read.AsSpan().SequenceEqual(contents[other]));
            }
        );
        using var reopened = new PackedFile(folder["store"]);
        // Which members remain depends on the timing, so only the content of those present can be
        // checked.
        for (int i = 0; i < contents.Length; i++)
            Assert.True(!reopened.Contains($"{i}") || reopened.TryReadFile($"{i}").AsSpan().SequenceEqual(contents[i]));
    }

    /// <summary>Returns the number of bytes that a file uses on the disk.</summary>
    static long DiskUsage(string path)
    {
        using Process stat = Process.Start(new ProcessStartInfo("stat", ["-c", "%b", path]) { RedirectStandardOutput = true })!;
        // The count is in units of 512 bytes and includes only allocated blocks, unlike the file
        // length: 2048 blocks are 1 MiB. Reading to the end also waits for the output of the
        // process.
        return 512 * long.Parse(stat.StandardOutput.ReadToEnd());
    }

    static WritableStore OpenStore(string type, TempDirectory folder) =>
        type switch
        {
            nameof(PackedFile) => new PackedFile(folder["store"]),
            nameof(VirtualFileSystem) => new VirtualFileSystem(folder["store"], folder["store.npk"]),
            _ => new CppVirtualFileSystem(folder["store"], folder["store.npk"]),
        };

    /// <summary>
    /// An offset of -1, as for a missing member, makes AsSpan throw, so the test fails instead of
    /// comparing wrong bytes.
    /// </summary>
    static byte[] ReadAt(string path, long offset, int length) => File.ReadAllBytes(path).AsSpan((int)offset, length).ToArray();
}
