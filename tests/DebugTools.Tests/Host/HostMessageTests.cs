using System.Text;
using Engine;
using Interpreter.Binding;
using Interpreter.Runtime;
using Ravlo;
using Tests.Scripts;

namespace DebugToolsTests.Host;

/// <summary>Tests the messages of an application that hosts the game, in the form in which its pipe delivers them.</summary>
public sealed class HostMessageTests
{
    const string Scripts = "heard = []\ndef DistachGlobalEvent(*event):\n    heard.append(event)";

    static void Say(Action<byte[], int> receiver, string message)
    {
        byte[] bytes = Encoding.UTF8.GetBytes(message + "~");
        receiver(bytes, bytes.Length - 1);
    }

    [Fact]
    public void TheFirstLoginAndEditsReachTheScripts() =>
        Python.Run(() =>
        {
            using var log = new ScriptLog("%s %v");
            MainThread.Claim();
            RavloManager.m_ThreadSynContext = SynchronizationContext.Current;
            using PyObject game = VAzaviz.MakeModule("game_manager", Scripts);
            Assert.False(RavloManager.CheckRavloLoginData());
            Say(RavloManager.OnStartGameInfo, """{"key":"Kick"}""");
            Say(RavloManager.OnStartGameInfo, """{"key":"Login","userId":7""");
            Say(RavloManager.OnStartGameInfo, Login("seven", 1));
            Say(RavloManager.OnStartGameInfo, Login("eight", 0));
            Say(RavloManager.OnReceiveDataEvent, Login("nine", 0));
            Say(RavloManager.OnReceiveDataEvent, """{"key":"Kick"}""");
            Say(RavloManager.OnReceiveDataEvent, """{"key":"LoadEdit","content":"hé"}""");
            Assert.Equal("[]", game.Get("heard").ToString());
            Frame.Run(0.0);

            string data = """{"IP":"10.0.0.5","country":"","channelid":"","network":""}""";
            Python.Execute(
                $$"""
                from game_manager import heard
                assert heard == [
                    ('RAVLOPY_Login', 'secret of seven', True, 20, 'seven', '{{data}}'),
                    ('RAVLOPY_LoadEdit', '{"key":"LoadEdit","content":"hé"}'),
                ], heard
                """
            );
            Assert.True(RavloManager.CheckRavloLoginData());
            Assert.Contains("\"user_id\":\"seven\"", RavloManager.GetLoginInfo());
            Assert.DoesNotContain(log.Texts, text => text.Contains("secret"));
            Assert.Contains(log.Texts, text => text.StartsWith("Login, "));

            // Type 2 keeps the previous value of IsH5.
            RavloManager.NotifyRavloAuthFail();
            Say(RavloManager.OnStartGameInfo, Login("ten", 2));
            Assert.Equal(("ten", true), (RavloManager.UserID, RavloManager.IsH5));
            Frame.Run(0.0);
            Python.Execute("import sys\ndel sys.modules['game_manager']");
        });

    static string Login(string user, int type) =>
        $$$"""{"key":"Login","userId":"{{{user}}}","token":"secret of {{{user}}}","type":{{{type}}},"data":{"IP":"10.0.0.5"}}""";
}
