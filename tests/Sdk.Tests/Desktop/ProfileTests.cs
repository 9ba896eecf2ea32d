/*
 * Checks that a profile survives several clients that share one data directory, an exception
 * during a change, and a damaged file. Every profile comes from OpenPlatform, which opens the same
 * directory again as a newly started client would.
 */
using Sdk.Desktop;

namespace SdkTests.Desktop;

public sealed class ProfileTests : PlatformTest
{
    [Fact]
    public void ConcurrentClientsLoseNoChanges()
    {
        const int ChangesPerClient = 25;
        // ToList opens the clients one after another before the parallel part, since OpenPlatform
        // adds to an unsynchronized list.
        var clients = Enumerable.Range(0, 3).Select(_ => OpenPlatform().Profile).ToList();
        Parallel.ForEach(
            clients,
            client =>
            {
                for (int i = 0; i < ChangesPerClient; i++)
                    AddUser(client, "guest");
            }
        );
        Assert.All(clients, client => Assert.Equal(3 * ChangesPerClient, client.Data.users.Count));
    }

    [Fact]
    public void DamagedProfileLosesOnlyLastChange()
    {
        AddUser(Platform.Profile, "first");
        AddUser(Platform.Profile, "second");
        // The exception must undo the Clear, so both users remain. The type argument is explicit
        // because the lambda returns nothing to infer it from.
        Assert.Throws<InvalidOperationException>(() =>
            Platform.Profile.Change<bool>(data =>
            {
                data.users.Clear();
                throw new InvalidOperationException();
            })
        );
        Assert.Equal(2, Platform.Profile.Data.users.Count);

        // Cutting off the end leaves incomplete JSON, so the version before "second" was added is
        // expected back.
        File.WriteAllText(ProfilePath, File.ReadAllText(ProfilePath)[..^20]);
        Profile restarted = OpenPlatform().Profile;
        Assert.Equal(["first"], restarted.Data.users.Select(user => user.userId));
        Assert.Contains("a copy is kept as", TakeProblem());
        Assert.Contains("restored from the previous version", TakeProblem());
        AddUser(restarted, "third");
        TakeProblem();
        TakeProblem();
        Assert.Equal(["first", "third"], OpenPlatform().Profile.Data.users.Select(user => user.userId));
    }

    static void AddUser(Profile profile, string userId) =>
        profile.Change(data =>
        {
            data.users.Add(new() { userId = userId });
            return true;
        });
}
