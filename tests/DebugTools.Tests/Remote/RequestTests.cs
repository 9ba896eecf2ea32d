using System.Collections.Concurrent;
using System.Text;
using System.Text.Json.Nodes;
using Engine;
using EngineTests;
using Pellix;

namespace DebugToolsTests.Remote;

/// <summary>Tests the responses to the debug desk's requests, without a network connection.</summary>
public sealed class RequestTests : EngineTest
{
    static readonly string dataDirectory = Application.persistentDataPath;

    readonly TestSettings settings = new();
    readonly ConcurrentQueue<JsonObject> responses = [];
    readonly DeskRequestHandler requests;

    public RequestTests() => requests = new(settings, new EchoExecutor(), new());

    [Theory]
    [InlineData("{", "json parse error")]
    [InlineData("5", "failed to extract params from message: 5")]
    [InlineData("""{"method":"v1.console.request","params":{}}""", "failed to extract requestId from message: ")]
    [InlineData("""{"method":"console","requestId":1,"params":{}}""", "invalid method format: console")]
    [InlineData(
        """{"method":"v1.console.response","requestId":1,"params":{}}""",
        "invalid methodType: response, must be \"request\""
    )]
    [InlineData("""{"method":"v2.console.response","requestId":1,"params":{}}""", "invalid version: v2")]
    [InlineData("""{"method":"v1.nothing.request","requestId":1,"params":{}}""", "invalid method nothing")]
    [InlineData("""{"method":"v1.logFileList.request","requestId":1,"params":{"limit":-1}}""", "limit")]
    [InlineData("""{"method":"v1.logFileList.request","requestId":1,"params":{"limit":"x"}}""", "cannot get integer from x")]
    public void InvalidRequestReturnsError(string request, string expected)
    {
        JsonObject response = SendRequest(request);
        Assert.Equal(["success", "error"], response.Select(member => member.Key));
        Assert.Equal("False", $"{response["success"]}");
        Assert.Contains(expected, $"{response["error"]}");
        TakeProblem();
    }

    [Fact]
    public void CommandsRunOnlyWhenAllowed()
    {
        Assert.Contains("disabled", $"{SendRequest("console", """{"command":"1"}""")["error"]}");
        settings.CommandsAllowed = true;
        JsonObject response = SendRequest("""{"method":"v1.console.request","requestId":7,"params":{"command":"hello"}}""");
        Assert.Equal(
            """{"params":{"result":"hello","requestId":"7","error":""},"method":"v1.console.response","requestId":"7"}""",
            Encoding.UTF8.GetString(DeskRequestHandler.Serialize(response))
        );
        string result = $"{SendRequest("console", $$"""{"command":"{{new string('x', 10000)}}"}""")["result"]}";
        Assert.Equal(8192, result.Count(character => character == 'x'));
        Assert.Equal(4, result.Split("\n" + new string('*', 60) + "\n").Length - 1);
        for (int i = 0; i < 3; i++)
            Assert.StartsWith("Console Request: ", TakeProblem());
    }

    [Fact]
    public void FilesAreSentInChunks()
    {
        byte[] content = new byte[204800];
        new System.Random(5).NextBytes(content);
        string file = Path.Combine(dataDirectory, "get.bin");
        File.WriteAllBytes(file, content);

        StartRequest("fileAction", $$"""{"path":"{{file}}","action":"get"}""");
        JsonObject[] chunks = TakeResponses(4);
        Assert.Equal(
            ["False", "False", "True", ""],
            chunks.Select(chunk =>
                $"{chunk["end"]}" is "true" ? "True"
                : chunk["end"] is null ? ""
                : "False"
            )
        );
        Assert.Equal(content, chunks[..3].SelectMany(chunk => Convert.FromBase64String($"{chunk["file"]}")));
        Assert.Equal($"get {file} suc", $"{chunks[3]["message"]}");

        StartRequest("logFileData", $$"""{"path":"{{file}}"}""");
        Assert.Equal(content, TakeResponses(3).SelectMany(chunk => Convert.FromBase64String($"{chunk["file"]}")));

        Assert.Equal("true", $"{SendRequest("fileAction", $$"""{"path":"{{file}}","action":"delete"}""")["result"]}");
        Assert.Equal("file not exists", $"{SendRequest("fileAction", $$"""{"path":"{{file}}","action":"delete"}""")["message"]}");
    }

    [Fact]
    public void CompleteUploadReplacesFile()
    {
        string file = Path.Combine(dataDirectory, "upload.txt");
        File.WriteAllText(file, "old");
        Assert.Equal("true", UploadChunk(0));
        Assert.Equal("false", UploadChunk(2));
        Assert.Contains("upload fail", TakeProblem());
        Assert.Equal("true", UploadChunk(1));
        Assert.Equal("old", File.ReadAllText(file));
        Assert.Equal("true", UploadChunk(2));
        Assert.Equal("part0part1part2", File.ReadAllText(file));

        UploadChunk(0);
        Assert.True(File.Exists(file + ".pellixupload"));
        SendRequest("uploadfile", """{"closeUpload":"true"}""");
        Assert.False(File.Exists(file + ".pellixupload"));
        Assert.Equal("part0part1part2", File.ReadAllText(file));

        File.Delete(file);
        Directory.CreateDirectory(file);
        Assert.Equal(["true", "true", "false"], [UploadChunk(0), UploadChunk(1), UploadChunk(2)]);
        Assert.Contains("No permission", TakeProblem());
        Assert.False(File.Exists(file + ".pellixupload"));
        Directory.Delete(file);

        string directory = Directory.CreateDirectory(Path.Combine(dataDirectory, "gone")).FullName;
        file = Path.Combine(directory, "upload.txt");
        UploadChunk(0);
        Directory.Delete(directory, recursive: true);
        Assert.Equal("true", $"{SendRequest("uploadfile", """{"closeUpload":"true"}""")["result"]}");

        string UploadChunk(int index)
        {
            string content = Convert.ToBase64String(Encoding.UTF8.GetBytes($"part{index}"));
            return $"{SendRequest("uploadfile", $$"""{"chunk":"data:text;base64,{{content}}","chunkIndex":{{index}},"totalChunks":3,"filePath":"{{file}}"}""")["result"]}";
        }
    }

    [Theory]
    [InlineData("../")]
    [InlineData("/etc")]
    [InlineData("Account")]
    [InlineData("/etc\\n[info] forged")]
    public void ProtectedDirectoriesAreRejected(string directory)
    {
        Directory.CreateDirectory(Path.Combine(dataDirectory, "Account"));
        foreach (string action in new[] { "create", "delete", "getFiles" })
        {
            Assert.Equal(
                "false",
                $"{SendRequest("directoryAction", $$"""{"path":"{{directory}}","action":"{{action}}"}""")["result"]}"
            );
            AssertAccessDenied();
        }
        string file = Path.Combine(directory, "hostname");
        Assert.Equal("false", $"{SendRequest("fileAction", $$"""{"path":"{{file}}","action":"get"}""")["result"]}");
        Assert.Equal("false", $"{SendRequest("fileAction", $$"""{"path":"{{file}}","action":"delete"}""")["result"]}");
        AssertAccessDenied();
        Assert.Equal(
            "false",
            $"{SendRequest("uploadfile", $$"""{"chunk":",","chunkIndex":0,"totalChunks":1,"filePath":"{{file}}"}""")["result"]}"
        );
        AssertAccessDenied();

        // The message has a single line, so a path cannot forge additional log lines.
        void AssertAccessDenied() => Assert.Matches("^.*Access to .* is not permitted.*$", TakeProblem());
    }

    [Theory]
    [InlineData("eA==", 1, "x")]
    [InlineData("data:;base64,", 0, "")]
    public void SuccessfulUploadCreatesFile(string chunk, int chunks, string expected)
    {
        string file = Path.Combine(dataDirectory, "sent.txt");
        string request = $$"""{"chunk":"{{chunk}}","chunkIndex":0,"totalChunks":{{chunks}},"filePath":"{{file}}"}""";
        Assert.Equal("true", $"{SendRequest("uploadfile", request)["result"]}");
        Assert.Equal(expected, File.ReadAllText(file));
        File.Delete(file);
    }

    [Theory]
    [InlineData("Ambrix/os.py")]
    [InlineData("shaders/driver/program")]
    [InlineData("start.profile")]
    public void ChangingCodeRequiresCommandPermission(string name)
    {
        string file = Path.Combine(dataDirectory, name);
        string request = $$"""{"chunk":",","chunkIndex":0,"totalChunks":1,"filePath":"{{file}}"}""";
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        Assert.Equal("false", $"{SendRequest("uploadfile", request)["result"]}");
        Assert.Contains("is not permitted", TakeProblem());
        settings.CommandsAllowed = true;
        Assert.Equal("true", $"{SendRequest("uploadfile", request)["result"]}");
        File.Delete(file);
    }

    [Fact]
    public void FileListsStartWithNewestFile()
    {
        string directory = Directory.CreateDirectory(Path.Combine(dataDirectory, "logs", "below")).Parent!.FullName;
        settings.LogPath = directory;
        for (int i = 0; i < 12; i++)
        {
            string file = Path.Combine(directory, i % 2 == 0 ? "below" : "", $"{i}.log");
            File.WriteAllText(file, "");
            File.SetLastWriteTimeUtc(file, new(2020, 1, 1, 0, i, 0, DateTimeKind.Utc));
        }
        JsonObject logFiles = SendRequest("logFileList", """{"offset":5,"limit":10}""");
        Assert.Equal("12", $"{logFiles["total"]}");
        Assert.Equal(
            ["6.log", "5.log", "4.log", "3.log", "2.log", "1.log", "0.log"],
            logFiles["list"]!.AsArray().Select(file => Path.GetFileName($"{file!["path"]}"))
        );
        JsonObject response = SendRequest("directoryAction", $$"""{"path":"{{directory}}","action":"getFiles"}""");
        Assert.Equal(["fileList", "directoryList", "result"], response.Select(member => member.Key).Take(3));
        Assert.Equal("11.log", $"{response["fileList"]![0]!["name"]}");
        Assert.Equal("below", $"{response["directoryList"]![0]!["name"]}");
    }

    JsonObject SendRequest(string name, string param)
    {
        StartRequest(name, param);
        return TakeResponses(1)[0];
    }

    void StartRequest(string name, string param) =>
        SendRequest($$"""{"method":"v1.{{name}}.request","requestId":"5","params":{{param}}}""", false);

    JsonObject SendRequest(string request, bool waitForResponse = true)
    {
        _ = Task.Run(() =>
            requests.HandleRequest(
                Encoding.UTF8.GetBytes(request),
                (response, _) =>
                {
                    responses.Enqueue(JsonNode.Parse(DeskRequestHandler.Serialize(response))!.AsObject());
                    return Task.CompletedTask;
                }
            )
        );
        if (!waitForResponse)
            return [];
        RunFramesUntil(() => !responses.IsEmpty);
        return responses.TryDequeue(out JsonObject? response) ? response : throw new InvalidOperationException();
    }

    /// <summary>Waits for responses and returns their parameters.</summary>
    JsonObject[] TakeResponses(int count)
    {
        RunFramesUntil(() => responses.Count >= count);
        return
        [
            .. Enumerable
                .Range(0, count)
                .Select(_ => responses.TryDequeue(out var response) ? response["params"]!.AsObject() : []),
        ];
    }

    public override void Dispose()
    {
        requests.Dispose();
        base.Dispose();
    }

    sealed class EchoExecutor : IScriptExecutor
    {
        public void ExecuteConsoleCommand(string command, out string result, out string error)
        {
            MainThread.Check();
            (result, error) = (command, "");
        }
    }
}

sealed class TestSettings : BaseSettings
{
    public bool CommandsAllowed;
    public string Address = "";
    public string LogPath = Application.persistentDataPath;

    public override string ProjectKey => "Secret5Key";
    public override string ServiceUri => Address;
    public override bool AllowsCommands => CommandsAllowed;
    public override string LogDirectory => LogPath;
}
