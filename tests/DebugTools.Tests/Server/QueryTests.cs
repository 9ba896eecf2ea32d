using Engine;
using ScriptApi;
using Tests.Scripts;
using VoskEngine;

namespace DebugToolsTests.Server;

/// <summary>Tests queries over HTTP that the scripts answer.</summary>
public sealed class QueryTests
{
    const string Script = """
        import sys, types
        from VoskProject import VAzavizManager
        def Query(query):
            VAzavizManager.get_Instance().SetGMResultStr('asked: ' + query)
            if query == 'fail':
                raise ValueError('unknown query')
        sys.modules['utils'] = types.ModuleType('utils')
        sys.modules['utils.http_extend'] = types.ModuleType('utils.http_extend')
        sys.modules['utils.http_extend'].Query = Query
        """;

    [Fact]
    public void ScriptsAnswerOnlyWhenASettingAllowsIt() =>
        Python.Run(() =>
        {
            MainThread.Claim();
            VAzavizBinder.Bind();
            Python.Execute(Script);
            string settings = Path.Combine(Application.persistentDataPath, "settings.json");
            File.WriteAllText(settings, """{"debug.server":"127.0.0.1"}""");
            Settings.Load();
            File.Delete(settings);
            WebServerComp server = new SceneObject("server").AddComponent<WebServerComp>();
            Frame.Run(0.0);
            Assert.Equal((200, "asked: where"), Ask(server.port, "where"));
            Assert.Equal((201, "ValueError: unknown query"), Ask(server.port, "fail"));
            Assert.Equal((500, ""), Ask(server.port, null));

            Settings.Load();
            server = new SceneObject("silent").AddComponent<WebServerComp>();
            Frame.Run(0.0);
            Assert.Equal((0, false), (server.port, server.enabled));
            Frame.End();
        });

    static (int, string) Ask(int port, string? query)
    {
        using var client = new HttpClient();
        string address = $"http://localhost:{port}/";
        Task<HttpResponseMessage> asked = Task.Run(() =>
            query is null
                ? client.GetAsync(address)
                : client.PostAsync(address, new StringContent(query, null, "application/x-www-form-urlencoded"))
        );
        while (!asked.IsCompleted)
            Frame.Run(0.0);
        return ((int)asked.Result.StatusCode, new StreamReader(asked.Result.Content.ReadAsStream()).ReadToEnd());
    }
}
