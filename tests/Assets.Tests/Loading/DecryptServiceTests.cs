/*
 * Encrypts a script with AES-CBC and checks that DecryptService restores it only with the same
 * password, which is static and must be set before each call.
 */
using System.Security.Cryptography;
using System.Text;
using Ambrix.AssetBundles;
using Tests;

namespace Assets.Tests.Loading;

public class DecryptServiceTests
{
    [Fact]
    public void EncryptedScriptIsDecryptedWithPassword()
    {
        using var folder = new TempDirectory();
        // UTF-16 turns 8 characters into 16 bytes, which fits both the AES key and the
        // initialization vector.
        byte[] key = Encoding.Unicode.GetBytes("s3cr3t42");
        using var aes = Aes.Create();
        aes.Key = key;
        string file = folder.WriteFile("script", aes.EncryptCbc(Encoding.UTF8.GetBytes("print('您好')"), key));
        DecryptService.password = "s3cr3t42";
        Assert.Equal("print('您好')", DecryptService.DecryptScript(file));
        DecryptService.password = "wr0ngone";
        Assert.Throws<CryptographicException>(() => DecryptService.DecryptScript(file));
        DecryptService.password = "";
        Assert.Contains(
            "scripts.password",
            Assert.Throws<InvalidOperationException>(() => DecryptService.DecryptScript(file)).Message
        );
    }
}
