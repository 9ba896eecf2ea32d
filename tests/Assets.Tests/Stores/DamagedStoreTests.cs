using System.Buffers.Binary;
using Ambrix.AssetBundles;
using Tests;

namespace Assets.Tests.Stores;

/// <summary>
/// Tests stores whose files were truncated, changed or left by a crash: they open, keep intact members and accept new ones.
/// </summary>
public class DamagedStoreTests
{
    const int Members = 6;
    const int MemberSize = 1000;

    static readonly string[] names = [.. Enumerable.Range(0, Members).Select(i => $"member{i}")];

    /// <summary>The damage to the files and the indices of the members that remain.</summary>
    public static TheoryData<string, Action<TempFolder>, int[]> Damages =>
        new()
        {
            { "the journal lists slots 3 and 5", f => f.File("store.writing.lock", "3,5"u8), [0, 1, 2, 4] },
            { "the journal is empty", f => f.File("store.writing.lock", []), [0, 1, 2, 3, 4, 5] },
            { "the journal contains only zeros", f => f.File("store.writing.lock", new byte[4096]), [0, 1, 2, 3, 4, 5] },
            { "the journal contains invalid entries", f => f.File("store.writing.lock", "-1,x,,99,2"u8), [0, 1, 3, 4, 5] },
            { "another store has a journal", f => f.File("other.writing.lock", "1,2"u8), [0, 1, 2, 3, 4, 5] },
            { "the marker is missing", f => File.Delete(f["store.writing_ok.lock"]), [] },
            { "the table is truncated in its header", f => Cut(f["store"], 100), [] },
            { "the table is truncated in a slot", f => Cut(f["store"], 256 + 2 * 256 + 99), [0, 1] },
            { "the table has another file type", f => Change(f["store"], 0, "RIFF"u8), [] },
            { "the data file is truncated in a member", f => Cut(f["store.npk"], 2500), [0, 1] },
            { "the data file is missing", f => File.Delete(f["store.npk"]), [] },
            { "a block starts far beyond the end", f => Change(f["store"], SlotOf(1) + 4, Number(1L << 60)), [0, 2, 3, 4, 5] },
            { "a block has a negative size", f => Change(f["store"], SlotOf(1) + 12, Number(-1)), [0, 2, 3, 4, 5] },
            { "a name is longer than its slot", f => Change(f["store"], SlotOf(1) + 20, [255]), [0, 2, 3, 4, 5] },
            { "a block overlaps others", f => Change(f["store"], SlotOf(1) + 4, Number(2500)), [0, 3, 4, 5] },
            {
                "a free block overlaps others",
                f => Change(f["store"], SlotOf(1), [0, 0, 0, 0, .. Number(2500)]),
                [0, 2, 3, 4, 5]
            },
            {
                "the marker has the name of earlier versions",
                f => File.Move(f["store.writing_ok.lock"], f["writing_ok.lock"]),
                [0, 1, 2, 3, 4, 5]
            },
            { "two slots have the same name", f => Change(f["store"], SlotOf(1) + 21, "member0"u8), [0, 2, 3, 4, 5] },
        };

    [Theory]
    [MemberData(nameof(Damages))]
    public void WhatIsWholeStays(string damage, Action<TempFolder> harm, int[] left)
    {
        using var folder = new TempFolder();
        Fill(folder);
        harm(folder);
        for (int opening = 0; opening < 2; opening++)
        {
            using var store = new PackedFile(folder["store"]);
            var found = Enumerable.Range(0, Members).Where(i => store.Contains(names[i]));
            Assert.Equal($"{damage}: {string.Join(' ', left)}", $"{damage}: {string.Join(' ', found)}");
            Assert.All(left, i => Assert.Equal(TestData.Bytes(MemberSize, i), store.TryReadFile(names[i])));
            Assert.False(File.Exists(folder["store.writing.lock"]));
        }
        AddAndCheck(folder, left);
        Assert.InRange(new FileInfo(folder["store.npk"]).Length, MemberSize, (Members + 1) * MemberSize);
    }

    /// <summary>
    /// After a power failure, slots may exist whose members were not written to the disk. Their blocks contain old bytes or
    /// zeros.
    /// </summary>
    [Fact]
    public void AMemberThatNeverReachedTheDiskIsNotThere()
    {
        using var folder = new TempFolder();
        using (var store = new PackedFile(folder["running"]))
        {
            for (int i = 0; i < Members; i++)
                store.AddFile(names[i], folder.File("source", TestData.Bytes(MemberSize, i)));
            foreach (string file in new[] { "", ".npk", ".writing.lock", ".writing_ok.lock" })
                File.Copy(folder["running" + file], folder["store" + file]);
        }
        Change(folder["store.npk"], 2 * MemberSize, new byte[MemberSize]);
        Change(folder["store.npk"], 5 * MemberSize - 1, [(byte)~TestData.Bytes(MemberSize, 4)[^1]]);
        using (var store = new PackedFile(folder["store"]))
            Assert.Equal([0, 1, 3, 5], Enumerable.Range(0, Members).Where(i => store.Contains(names[i])));
        AddAndCheck(folder, [0, 1, 3, 5]);
    }

    /// <summary>Any change in the table may at worst lose members or let reading them fail.</summary>
    [Fact]
    public void NoChangedByteKeepsAStoreFromWorking()
    {
        using var folder = new TempFolder();
        Fill(folder);
        byte[] table = File.ReadAllBytes(folder["store"]);
        byte[] data = File.ReadAllBytes(folder["store.npk"]);
        var random = new Random(1);
        for (int round = 0; round < 300; round++)
        {
            byte[] damaged = [.. table];
            for (int i = random.Next(1, 20); i > 0; i--)
                damaged[random.Next(4, damaged.Length)] = (byte)random.Next(256);
            folder.File("store", damaged.AsSpan(0, random.Next(4) == 0 ? random.Next(damaged.Length) : damaged.Length));
            folder.File("store.npk", data);
            using (var readOnly = new ReadOnlyFile(folder["store"]))
                Assert.All(names, name => readOnly.TryReadFile(name));
            AddAndCheck(folder, []);
            // A free block may exceed the end of the file by its own size, which uses no disk space until it is written.
            Assert.InRange(new FileInfo(folder["store.npk"]).Length, 0, data.Length + 2L * int.MaxValue);
        }
    }

    /// <summary>In a store with digests, a wrong bit in the numeric fields of a slot affects at most that member.</summary>
    [Fact]
    public void AWrongBitCostsNoNeighbour()
    {
        using var folder = new TempFolder();
        using (var store = new CppVirtualFileSystem(folder["store"], folder["store.npk"]))
            for (int i = 0; i < Members; i++)
                store.AddFile(names[i], folder.File("source", TestData.Bytes(MemberSize + i, i)));
        byte[] table = File.ReadAllBytes(folder["store"]);
        byte[] data = File.ReadAllBytes(folder["store.npk"]);
        for (int bit = 0; bit < 20 * 8; bit++)
        {
            byte[] damaged = [.. table];
            damaged[SlotOf(2) + bit / 8] ^= (byte)(1 << bit % 8);
            folder.File("store", damaged);
            folder.File("store.npk", data);
            using var store = new CppVirtualFileSystem(folder["store"], folder["store.npk"]);
            for (int i = 0; i < Members; i++)
                if (i != 2 || store.Contains(names[i]))
                    Assert.True(
                        TestData.Bytes(MemberSize + i, i).AsSpan().SequenceEqual(store.TryReadFile(names[i])),
                        $"bit {bit}, member {i}"
                    );
        }
    }

    [Fact]
    public void AReadOnlyStoreThatCannotBeOpenedIsEmpty()
    {
        using var folder = new TempFolder();
        using (var missing = new ReadOnlyFile(folder["store"]))
            Assert.Equal(-1, missing.TryGetFileOffset("member0"));
        Fill(folder);
        File.Delete(folder["store.npk"]);
        using var log = new LogCapture();
        using var store = new ReadOnlyFile(folder["store"]);
        Assert.Equal([$"[TamberEngine]: Cannot open store file '{folder["store.npk"]}' "], log.Errors);
        Assert.False(store.TryGetFileOffset("member0", out _));
        Assert.False(store.Contains("member0"));
        Assert.Null(store.TryReadFile("member0"));
    }

    static void Fill(TempFolder folder)
    {
        using var store = new PackedFile(folder["store"]);
        for (int i = 0; i < Members; i++)
            store.AddFile(names[i], folder.File("source", TestData.Bytes(MemberSize, i)));
    }

    /// <summary>Adds a member, reopens the store, and checks the new and the remaining members.</summary>
    static void AddAndCheck(TempFolder folder, int[] left)
    {
        byte[] added = TestData.Bytes(MemberSize, 99);
        using (var store = new PackedFile(folder["store"]))
            Assert.Equal(MemberSize, store.AddFile("new", folder.File("source", added)));
        using var reopened = new PackedFile(folder["store"]);
        Assert.Equal(added, reopened.TryReadFile("new"));
        Assert.All(left, i => Assert.Equal(TestData.Bytes(MemberSize, i), reopened.TryReadFile(names[i])));
    }

    static int SlotOf(int member) => 256 + member * 256;

    static void Cut(string path, int length) => File.WriteAllBytes(path, File.ReadAllBytes(path).AsSpan(0, length));

    static void Change(string path, int at, ReadOnlySpan<byte> bytes)
    {
        byte[] file = File.ReadAllBytes(path);
        bytes.CopyTo(file.AsSpan(at));
        File.WriteAllBytes(path, file);
    }

    static byte[] Number(long value)
    {
        byte[] bytes = new byte[8];
        BinaryPrimitives.WriteInt64LittleEndian(bytes, value);
        return bytes;
    }

    static byte[] Number(int value) => Number((long)value)[..4];
}
