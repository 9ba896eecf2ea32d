/*
 * Runs a client and a game server together, to check that a guest keeps the same identity and that
 * a changed token is refused. Play starts the server within the test process, writes a file with
 * the token key and the server's port for both sides, and steps the server until the client exits.
 * The tests then compare the printed lines. The account itself is in the client's persistent data,
 * so it outlives each client.
 */
using System.Text.Json.Nodes;
using Engine;
using GameServer;
using Tests;

namespace ClientTests;

/// <summary>Tests a player's login and connection to a game server, with a script like those of the game.</summary>
public sealed class PlayerTests : IDisposable
{
    /// <summary>
    /// The name of the script file selects the case. If its path contains "false", the player's ID
    /// within the token is replaced by 19 ones, so the token no longer fits what was issued. Either
    /// callback of the handler quits the client, which ends the loop in Play.
    /// </summary>
    const string Script = """
        from Ambrix import LogicConfig
        from Engine import Application
        from QSDK import Account, AccountType, Role
        from vosk_brindle_mesh_client import BrindleMeshClient

        client = BrindleMeshClient()

        class Handler:
            def OnConnectSuccess(self, user):
                print('entered', user)
                Application.Quit()

            def OnConnectFailed(self, code, text):
                print('refused', code, text)
                Application.Quit()

        def logged_in(result, info):
            print('logged in', info.UserID)
            Role.get_Service().FetchZonesList('1.0', lambda result, zones: enter(info, zones[0].Servers[0]))

        def enter(info, server):
            host, port = server.ServerEntry.split(':')
            token = info.Token.replace(info.UserID, '1' * 19) if 'false' in __file__ else info.Token
            client.LoginWithAccessToken('', info.OpenID, token, host, int(port), 0, {'connect_timeout_sec': 3600})

        client.SetHandler(Handler())
        LogicConfig.set_LogicTick(lambda *times: client.Update())
        service = Account.get_Service()
        service.LoginEvent += logged_in
        service.LoginWithoutUI(AccountType.Guest)
        """;

    readonly TempDirectory directory = new();

    public void Dispose() => directory.Dispose();

    [Fact]
    public void GuestEntersGameAsSamePlayerEachTime()
    {
        string first = Play("boot.py");
        // The output "logged in 7\nentered 7" would give the words logged, in, 7, entered, 7, so
        // the ID is at index 2.
        string[] words = first.Split(' ', '\n');
        Assert.Equal($"logged in {words[2]}\nentered {words[2]}", first);
        Assert.Equal(first, Play("boot.py"));
        Assert.Equal($"logged in {words[2]}\nrefused 3 Auth failed", Play("false.py"));
    }

    [Fact]
    public void ClientKilledDuringWriteKeepsPlayer()
    {
        const string Writing = """
            from itertools import count
            from Ambrix import LogicConfig
            from QSDK import Account
            numbers = count()
            service = Account.get_Service()
            LogicConfig.set_LogicTick(lambda *times: service.ModifyCookieUseStatus(next(numbers) % 2 == 0, lambda result: None))
            """;
        // This first run provides the profile and the output with which the last run is compared.
        string initialOutput = Play("boot.py");
        string profile = Path.Combine(Application.persistentDataPath, "Account", "profile.json");
        string script = directory["writing.py"];
        File.WriteAllText(script, Writing);
        for (int iteration = 0; iteration < 4; iteration++)
        {
            DateTime lastWriteTime = File.GetLastWriteTimeUtc(profile);
            using var client = new ClientProcess(null, "--offscreen", "--boot", script);
            Assert.True(
                SpinWait.SpinUntil(() => File.GetLastWriteTimeUtc(profile) != lastWriteTime, ClientProcess.Timeout),
                "The profile was not written."
            );
            // The random delay of 0 to 29 ms after a write lets the kill hit different moments of
            // the writes that follow.
            Thread.Sleep(System.Random.Shared.Next(30));
        } // Leaving the block kills the client.
        Assert.Equal(initialOutput, Play("boot.py"));
    }

    /// <summary>Runs the script until the player has entered the game or was rejected, and returns the output.</summary>
    string Play(string name)
    {
        string servers = directory["servers.json"];
        // The server has to exist before the file is written, because the file contains its port.
        using var server = new Server { Tokens = new(servers) };
        File.WriteAllText(
            servers,
            new JsonObject
            {
                ["tokenKey"] = Convert.ToBase64String("the key of this test"u8),
                ["zones"] = JsonNode.Parse($$"""[{"servers":[{"serverEntry":"127.0.0.1:{{server.TcpPort}}"}]}]"""),
            }.ToJsonString()
        );
        using var settings = new PlayerSettings(new JsonObject { ["account.servers"] = servers }.ToJsonString());
        string script = directory[name];
        File.WriteAllText(script, Script);
        using var client = new ClientProcess(null, "--offscreen", "--boot", script);
        // WaitForExit blocks, so it runs in a task while this thread steps the server about once
        // per millisecond. If the client is stuck, the failed assertion in the task is thrown by
        // Wait and ends the loop.
        var exit = Task.Run(client.WaitForExit);
        while (!exit.Wait(1))
            server.Step();
        return string.Join('\n', exit.Result.Output.Trim().Split('\n').Where(line => !line.StartsWith("[QSDK]")));
    }
}
