using System.Text;
using Ambrix.AssetBundles;
using Tests;

namespace Assets.Tests.Stores;

public class StoreFormatTests
{
    /// <summary>
    /// Players keep gigabytes in stores that earlier versions wrote. If this test fails, the client can no longer read them:
    /// undo the change, or also read the old format and increase the version byte. Do not adapt the expected bytes.
    /// </summary>
    [Fact]
    public void StoreFormatIsUnchanged()
    {
        using var folder = new TempDirectory();
        using (var store = new CppVirtualFileSystem(folder["store"], folder["store.npk"]))
        {
            store.AddFile("gone", folder.WriteFile("source", "1234567"u8));
            store.AddFile("abc", folder.WriteFile("source", "abc"u8));
            store.RemoveFile("gone");
        }
        byte[] table = File.ReadAllBytes(folder["store"]);
        Assert.Equal(3 * 256, table.Length);
        Assert.Equal("5646534C 01 00000000 00000000", Hex(table, 4, 1, 4, 4));
        Assert.All(table[13..256], value => Assert.Equal(0, value));

        // Flag, block offset, block size, file size; then name and digest, each after its length.
        Assert.Equal("00000000 0000000000000000 07000000 07000000", Hex(table[256..], 4, 8, 4, 4));
        Assert.Equal("02000000 0700000000000000 03000000 03000000", Hex(table[512..], 4, 8, 4, 4));
        Assert.Equal("\u0003abc\u0020900150983cd24fb0d6963f7d28e17f72\0", Encoding.ASCII.GetString(table, 532, 38));

        Assert.Equal("1234567abc", File.ReadAllText(folder["store.npk"]));
        Assert.True(File.Exists(folder["store.writing_ok.lock"]));
    }

    static string Hex(byte[] bytes, params int[] fields)
    {
        int offset = 0;
        return string.Join(' ', fields.Select(length => Convert.ToHexString(bytes, (offset += length) - length, length)));
    }
}
