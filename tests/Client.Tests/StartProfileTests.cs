using System.IO.Hashing;
using Client;
using Engine;

namespace ClientTests;

public class StartProfileTests
{
    /// <summary>The runtime would abort if it loaded a damaged profile.</summary>
    [Fact]
    public void DamagedStartProfileIsDeleted()
    {
        string profile = Path.Combine(Application.persistentDataPath, "start.profile");
        File.WriteAllBytes(profile, [1, 2, 3]);
        File.WriteAllBytes(profile + ".sum", Crc32.Hash([1, 2, 4]));
        StartProfile.Start();
        Assert.False(File.Exists(profile));
        StartProfile.Save();
        Assert.Equal(Crc32.Hash(File.ReadAllBytes(profile)), File.ReadAllBytes(profile + ".sum"));
    }
}
