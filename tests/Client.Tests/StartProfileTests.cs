using System.IO.Hashing;
using Client;
using Engine;

namespace ClientTests;

public class StartProfileTests
{
    /// <summary>The runtime would abort if it loaded a damaged profile.</summary>
    [Fact]
    public void ADamagedRecordingIsNotUsed()
    {
        string recording = Path.Combine(Application.persistentDataPath, "start.profile");
        File.WriteAllBytes(recording, [1, 2, 3]);
        File.WriteAllBytes(recording + ".sum", Crc32.Hash([1, 2, 4]));
        StartProfile.Use();
        Assert.False(File.Exists(recording));
        StartProfile.Keep();
        Assert.Equal(Crc32.Hash(File.ReadAllBytes(recording)), File.ReadAllBytes(recording + ".sum"));
    }
}
