/*
 * Damages the files of a packed store in known or random ways, reopens it, and checks which
 * members remain. A store consists of a table, a ".npk" data file, a journal and a marker file.
 * AddMembers builds the healthy store, the helpers at the end alter its bytes, and AddAndCheck
 * proves that it still accepts and keeps a new member. Member contents derive from the member's
 * index, so a block read from the wrong place is noticed.
 */
using System.Buffers.Binary;
using Ambrix.AssetBundles;
using Tests;

namespace Assets.Tests.Stores;

/// <summary>
/// Tests stores whose files were truncated, changed or left by a crash: they open, keep intact members and accept new ones.
/// </summary>
public class DamagedStoreTests
{
    /// <summary>
    /// Members are added in order and have equal sizes, so member i fills slot i and starts at byte
    /// i * 1000 of the data file. The damage cases rely on this: cutting the data at 2500 bytes
    /// splits member 2, which leaves 0 and 1.
    /// </summary>
    const int MemberCount = 6;
    const int MemberSize = 1000;

    static readonly string[] names = [.. Enumerable.Range(0, MemberCount).Select(i => $"member{i}")];

    /// <summary>The damage to the files and the indices of the members that remain.</summary>
    public static TheoryData<string, Action<TempDirectory>, int[]> DamageCases =>
        new()
        {
            { "the journal lists slots 3 and 5", f => f.WriteFile("store.writing.lock", "3,5"u8), [0, 1, 2, 4] },
            { "the journal is empty", f => f.WriteFile("store.writing.lock", []), [0, 1, 2, 3, 4, 5] },
            { "the journal contains only zeros", f => f.WriteFile("store.writing.lock", new byte[4096]), [0, 1, 2, 3, 4, 5] },
            { "the journal contains invalid entries", f => f.WriteFile("store.writing.lock", "-1,x,,99,2"u8), [0, 1, 3, 4, 5] },
            { "another store has a journal", f => f.WriteFile("other.writing.lock", "1,2"u8), [0, 1, 2, 3, 4, 5] },
            { "the marker is missing", f => File.Delete(f["store.writing_ok.lock"]), [] },
            { "the table is truncated in its header", f => Truncate(f["store"], 100), [] },
            { "the table is truncated in a slot", f => Truncate(f["store"], 256 + 2 * 256 + 99), [0, 1] },
            { "the table has another file type", f => Overwrite(f["store"], 0, "RIFF"u8), [] },
            { "the data file is truncated in a member", f => Truncate(f["store.npk"], 2500), [0, 1] },
            { "the data file is missing", f => File.Delete(f["store.npk"]), [] },
            {
                "a block starts far beyond the end",
                f => Overwrite(f["store"], SlotOffset(1) + 4, ToBytes(1L << 60)),
                [0, 2, 3, 4, 5]
            },
            { "a block has a negative size", f => Overwrite(f["store"], SlotOffset(1) + 12, ToBytes(-1)), [0, 2, 3, 4, 5] },
            { "a name is longer than its slot", f => Overwrite(f["store"], SlotOffset(1) + 20, [255]), [0, 2, 3, 4, 5] },
            { "a block overlaps others", f => Overwrite(f["store"], SlotOffset(1) + 4, ToBytes(2500)), [0, 3, 4, 5] },
            {
                "a free block overlaps others",
                f => Overwrite(f["store"], SlotOffset(1), [0, 0, 0, 0, .. ToBytes(2500)]),
                [0, 2, 3, 4, 5]
            },
            {
                "the marker has the name of earlier versions",
                f => File.Move(f["store.writing_ok.lock"], f["writing_ok.lock"]),
                [0, 1, 2, 3, 4, 5]
            },
            { "two slots have the same name", f => Overwrite(f["store"], SlotOffset(1) + 21, "member0"u8), [0, 2, 3, 4, 5] },
        };

    /// <summary>
    /// Slots named in the journal are dropped, and entries that are no valid slot number are
    /// ignored. When slot 1 is moved to byte 2500, it covers 2500 to 3499 and so touches members 2
    /// and 3; members 1 and 2 go, but 3 stays. If two slots share a name, the earlier one is kept.
    /// </summary>
    [Theory]
    [MemberData(nameof(DamageCases))]
    public void IntactMembersSurviveDamage(string damage, Action<TempDirectory> applyDamage, int[] expectedMembers)
    {
        using var folder = new TempDirectory();
        AddMembers(folder);
        applyDamage(folder);
        // The first opening repairs the store, and the second shows that the repair was saved and
        // removes nothing further.
        for (int attempt = 0; attempt < 2; attempt++)
        {
            using var store = new PackedFile(folder["store"]);
            var foundMembers = Enumerable.Range(0, MemberCount).Where(i => store.Contains(names[i]));
            // The description of the damage is part of both strings, so a failure message names
            // the case.
            Assert.Equal($"{damage}: {string.Join(' ', expectedMembers)}", $"{damage}: {string.Join(' ', foundMembers)}");
            Assert.All(expectedMembers, i => Assert.Equal(TestData.Bytes(MemberSize, i), store.TryReadFile(names[i])));
            Assert.False(File.Exists(folder["store.writing.lock"]));
        }
        AddAndCheck(folder, expectedMembers);
        // The upper bound is the original six members plus the added one, 7000 bytes, so repairs
        // must not make the data file grow beyond that.
        Assert.InRange(new FileInfo(folder["store.npk"]).Length, MemberSize, (MemberCount + 1) * MemberSize);
    }

    /// <summary>
    /// After a power failure, slots may exist whose members were not written to the disk. Their blocks contain old bytes or
    /// zeros.
    /// </summary>
    [Fact]
    public void MemberNotWrittenToDiskIsRemoved()
    {
        using var folder = new TempDirectory();
        using (var store = new PackedFile(folder["running"]))
        {
            for (int i = 0; i < MemberCount; i++)
                store.AddFile(names[i], folder.WriteFile("source", TestData.Bytes(MemberSize, i)));
            // The files are copied while the store is still open, so the copy has the journal and
            // marker of a store that was never closed.
            foreach (string extension in new[] { "", ".npk", ".writing.lock", ".writing_ok.lock" })
                File.Copy(folder["running" + extension], folder["store" + extension]);
        }
        // Member 2 becomes all zeros. In member 4 only the last byte, at 4999, is inverted, so a
        // single wrong byte must be enough to remove a member.
        Overwrite(folder["store.npk"], 2 * MemberSize, new byte[MemberSize]);
        Overwrite(folder["store.npk"], 5 * MemberSize - 1, [(byte)~TestData.Bytes(MemberSize, 4)[^1]]);
        using (var store = new PackedFile(folder["store"]))
            Assert.Equal([0, 1, 3, 5], Enumerable.Range(0, MemberCount).Where(i => store.Contains(names[i])));
        AddAndCheck(folder, [0, 1, 3, 5]);
    }

    /// <summary>Any damage to the table may at worst remove members or make them unreadable.</summary>
    [Fact]
    public void StoreWorksAfterAnyTableDamage()
    {
        using var folder = new TempDirectory();
        AddMembers(folder);
        byte[] table = File.ReadAllBytes(folder["store"]);
        byte[] data = File.ReadAllBytes(folder["store.npk"]);
        // The fixed seed repeats the same damage in each run, so a failing iteration can be
        // reproduced.
        var random = new Random(1);
        for (int iteration = 0; iteration < 300; iteration++)
        {
            byte[] damaged = [.. table];
            // Between 1 and 19 bytes are changed. The first four are spared, since a wrong file
            // type would empty the whole store and hide the other damage.
            for (int i = random.Next(1, 20); i > 0; i--)
                damaged[random.Next(4, damaged.Length)] = (byte)random.Next(256);
            // About one table in four is also cut to a random length, which may be zero.
            folder.WriteFile("store", damaged.AsSpan(0, random.Next(4) == 0 ? random.Next(damaged.Length) : damaged.Length));
            // The previous iteration repaired the store and added a member, so the data file must
            // be restored too.
            folder.WriteFile("store.npk", data);
            // The read-only store opens first, while the damage is still unrepaired. Its results
            // do not matter, only that no read throws.
            using (var readOnly = new ReadOnlyFile(folder["store"]))
                Assert.All(names, name => readOnly.TryReadFile(name));
            // No old member is required to survive, so the list is empty; the new one must still
            // be stored and read back.
            AddAndCheck(folder, []);
            // A free block may exceed the end of the file by its own size, which uses no disk space until it is written.
            Assert.InRange(new FileInfo(folder["store.npk"]).Length, 0, data.Length + 2L * int.MaxValue);
        }
    }

    /// <summary>In a store with digests, a wrong bit in the numeric fields of a slot affects at most that member.</summary>
    [Fact]
    public void WrongBitAffectsOnlyItsMember()
    {
        using var folder = new TempDirectory();
        using (var store = new CppVirtualFileSystem(folder["store"], folder["store.npk"]))
            for (int i = 0; i < MemberCount; i++)
                store.AddFile(names[i], folder.WriteFile("source", TestData.Bytes(MemberSize + i, i)));
        byte[] table = File.ReadAllBytes(folder["store"]);
        byte[] data = File.ReadAllBytes(folder["store.npk"]);
        // The 20 bytes before the name length are flipped bit by bit. Bit 37, for example, is mask
        // 32 in byte 4, the lowest byte of the block's start.
        for (int bit = 0; bit < 20 * 8; bit++)
        {
            byte[] damaged = [.. table];
            damaged[SlotOffset(2) + bit / 8] ^= (byte)(1 << bit % 8);
            folder.WriteFile("store", damaged);
            folder.WriteFile("store.npk", data);
            using var store = new CppVirtualFileSystem(folder["store"], folder["store.npk"]);
            // Member 2 may disappear, but if the store still reports it, its bytes must be right.
            // A null result counts as empty and fails, because members have at least 1000 bytes.
            for (int i = 0; i < MemberCount; i++)
                if (i != 2 || store.Contains(names[i]))
                    Assert.True(
                        TestData.Bytes(MemberSize + i, i).AsSpan().SequenceEqual(store.TryReadFile(names[i])),
                        $"bit {bit}, member {i}"
                    );
        }
    }

    [Fact]
    public void ReadOnlyStoreIsEmptyIfItCannotOpen()
    {
        using var folder = new TempDirectory();
        using (var missing = new ReadOnlyFile(folder["store"]))
            Assert.Equal(-1, missing.TryGetFileOffset("member0"));
        AddMembers(folder);
        // The table is intact here and only the data file is missing; the store must then act as
        // empty instead of offering offsets into nothing.
        File.Delete(folder["store.npk"]);
        using var log = new LogCapture();
        using var store = new ReadOnlyFile(folder["store"]);
        Assert.Equal([$"[TamberEngine]: Cannot open store file '{folder["store.npk"]}' "], log.Errors);
        Assert.False(store.TryGetFileOffset("member0", out _));
        Assert.False(store.Contains("member0"));
        Assert.Null(store.TryReadFile("member0"));
    }

    /// <summary>
    /// The store is closed on return, so callers damage files that nothing holds open. The index is
    /// also the seed of the contents, which the checks use to recreate them.
    /// </summary>
    static void AddMembers(TempDirectory folder)
    {
        using var store = new PackedFile(folder["store"]);
        for (int i = 0; i < MemberCount; i++)
            store.AddFile(names[i], folder.WriteFile("source", TestData.Bytes(MemberSize, i)));
    }

    /// <summary>Adds a member, reopens the store, and checks the new and the remaining members.</summary>
    static void AddAndCheck(TempDirectory folder, int[] remainingMembers)
    {
        // Seed 99 differs from the seeds of the existing members, so old bytes cannot pass for the
        // new member.
        byte[] added = TestData.Bytes(MemberSize, 99);
        using (var store = new PackedFile(folder["store"]))
            Assert.Equal(MemberSize, store.AddFile("new", folder.WriteFile("source", added)));
        // Reading through a second store object shows that the member reached the files and not
        // just the memory of the first.
        using var reopened = new PackedFile(folder["store"]);
        Assert.Equal(added, reopened.TryReadFile("new"));
        Assert.All(remainingMembers, i => Assert.Equal(TestData.Bytes(MemberSize, i), reopened.TryReadFile(names[i])));
    }

    /// <summary>
    /// A 256-byte header precedes slots of 256 bytes each. Within a slot, the block's start is at
    /// byte 4 (8 bytes), its size at 12 (4 bytes), the name length at 20 and the name at 21. That
    /// leaves 235 bytes for a name, so a length of 255 cannot fit.
    /// </summary>
    static int SlotOffset(int member) => 256 + member * 256;

    static void Truncate(string path, int length) => File.WriteAllBytes(path, File.ReadAllBytes(path).AsSpan(0, length));

    /// <summary>
    /// Replaces bytes in place and keeps the file length; a range beyond the end throws, so a wrong
    /// offset in a test cannot go unnoticed.
    /// </summary>
    static void Overwrite(string path, int offset, ReadOnlySpan<byte> bytes)
    {
        byte[] file = File.ReadAllBytes(path);
        bytes.CopyTo(file.AsSpan(offset));
        File.WriteAllBytes(path, file);
    }

    static byte[] ToBytes(long value)
    {
        byte[] bytes = new byte[8];
        BinaryPrimitives.WriteInt64LittleEndian(bytes, value);
        return bytes;
    }

    /// <summary>
    /// In little-endian order the low four bytes come first, so the slice is the int itself,
    /// negative values included: -1 gives four bytes of 255.
    /// </summary>
    static byte[] ToBytes(int value) => ToBytes((long)value)[..4];
}
