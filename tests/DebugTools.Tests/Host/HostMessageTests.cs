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
    const string GameManagerScript = "heard = []\ndef DistachGlobalEvent(*event):\n    heard.append(event)";

    static void SendMessage(Action<byte[], int> receiver, string message)
    {
        byte[] bytes = Encoding.UTF8.GetBytes(message + "~");
        receiver(bytes, bytes.Length - 1);
    }

    [Fact]
    public void FirstLoginAndEditsReachScripts() =>
        Python.Run(() =>
        {
            using var log = new ScriptLog("%s %v");
            MainThread.Claim();
            RavloManager.m_ThreadSynContext = SynchronizationContext.Current;
            using PyObject game = VAzaviz.CreateModule("game_manager", GameManagerScript);
            Assert.False(RavloManager.CheckRavloLoginData());
            SendMessage(RavloManager.OnStartGameInfo, """{"key":"Kick"}""");
            SendMessage(RavloManager.OnStartGameInfo, """{"key":"Login","userId":7""");
            SendMessage(RavloManager.OnStartGameInfo, CreateLogin("seven", 1));
            SendMessage(RavloManager.OnStartGameInfo, CreateLogin("eight", 0));
            SendMessage(RavloManager.OnReceiveDataEvent, CreateLogin("nine", 0));
            SendMessage(RavloManager.OnReceiveDataEvent, """{"key":"Kick"}""");
            SendMessage(RavloManager.OnReceiveDataEvent, """{"key":"LoadEdit","content":"hé"}""");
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
            Assert.DoesNotContain(log.Messages, message => message.Contains("secret"));
            Assert.Contains(log.Messages, message => message.StartsWith("Login, "));

            // Type 2 keeps the previous value of IsH5.
            RavloManager.NotifyRavloAuthFail();
            SendMessage(RavloManager.OnStartGameInfo, CreateLogin("ten", 2));
            Assert.Equal(("ten", true), (RavloManager.UserID, RavloManager.IsH5));
            Frame.Run(0.0);
            Python.Execute("import sys\ndel sys.modules['game_manager']");
        });

    static string CreateLogin(string user, int type) =>
        $$$"""{"key":"Login","userId":"{{{user}}}","token":"secret of {{{user}}}","type":{{{type}}},"data":{"IP":"10.0.0.5"}}""";
}
