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
    public void QueriesAreAnsweredOnlyWhenServerIsEnabled() =>
        Python.Run(() =>
        {
            MainThread.Claim();
            VAzavizBinder.Bind();
            Python.Execute(Script);
            string settingsFile = Path.Combine(Application.persistentDataPath, "settings.json");
            File.WriteAllText(settingsFile, """{"debug.server":"127.0.0.1"}""");
            Settings.Load();
            File.Delete(settingsFile);
            WebServerComp server = new SceneObject("server").AddComponent<WebServerComp>();
            Frame.Run(0.0);
            Assert.Equal((200, "asked: where"), SendQuery(server.port, "where"));
            Assert.Equal((201, "ValueError: unknown query"), SendQuery(server.port, "fail"));
            Assert.Equal((500, ""), SendQuery(server.port, null));

            Settings.Load();
            server = new SceneObject("silent").AddComponent<WebServerComp>();
            Frame.Run(0.0);
            Assert.Equal((0, false), (server.port, server.enabled));
            Frame.End();
        });

    static (int, string) SendQuery(int port, string? query)
    {
        using var client = new HttpClient();
        string address = $"http://localhost:{port}/";
        Task<HttpResponseMessage> response = Task.Run(() =>
            query is null
                ? client.GetAsync(address)
                : client.PostAsync(address, new StringContent(query, null, "application/x-www-form-urlencoded"))
        );
        while (!response.IsCompleted)
            Frame.Run(0.0);
        return ((int)response.Result.StatusCode, new StreamReader(response.Result.Content.ReadAsStream()).ReadToEnd());
    }
}
