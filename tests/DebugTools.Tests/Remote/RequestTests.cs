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
    static readonly string data = Application.persistentDataPath;

    readonly TestSettings settings = new();
    readonly ConcurrentQueue<JsonObject> answers = [];
    readonly DeskRequests requests;

    public RequestTests() => requests = new(settings, new Echo(), new());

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
    public void WhatIsWrongIsSaid(string request, string expected)
    {
        JsonObject answer = Ask(request);
        Assert.Equal(["success", "error"], answer.Select(member => member.Key));
        Assert.Equal("False", $"{answer["success"]}");
        Assert.Contains(expected, $"{answer["error"]}");
        TakeProblem();
    }

    [Fact]
    public void CommandsRunWhenTheyAreAllowed()
    {
        Assert.Contains("disabled", $"{Ask("console", """{"command":"1"}""")["error"]}");
        settings.Allows = true;
        JsonObject whole = Ask("""{"method":"v1.console.request","requestId":7,"params":{"command":"hello"}}""");
        Assert.Equal(
            """{"params":{"result":"hello","requestId":"7","error":""},"method":"v1.console.response","requestId":"7"}""",
            Encoding.UTF8.GetString(DeskRequests.Write(whole))
        );
        string result = $"{Ask("console", $$"""{"command":"{{new string('x', 10000)}}"}""")["result"]}";
        Assert.Equal(8192, result.Count(letter => letter == 'x'));
        Assert.Equal(4, result.Split("\n" + new string('*', 60) + "\n").Length - 1);
        for (int i = 0; i < 3; i++)
            Assert.StartsWith("Console Request: ", TakeProblem());
    }

    [Fact]
    public void FilesGoInPieces()
    {
        byte[] content = new byte[204800];
        new System.Random(5).NextBytes(content);
        string file = Path.Combine(data, "get.bin");
        File.WriteAllBytes(file, content);

        Send("fileAction", $$"""{"path":"{{file}}","action":"get"}""");
        JsonObject[] pieces = Take(4);
        Assert.Equal(
            ["False", "False", "True", ""],
            pieces.Select(piece =>
                $"{piece["end"]}" is "true" ? "True"
                : piece["end"] is null ? ""
                : "False"
            )
        );
        Assert.Equal(content, pieces[..3].SelectMany(piece => Convert.FromBase64String($"{piece["file"]}")));
        Assert.Equal($"get {file} suc", $"{pieces[3]["message"]}");

        Send("logFileData", $$"""{"path":"{{file}}"}""");
        Assert.Equal(content, Take(3).SelectMany(piece => Convert.FromBase64String($"{piece["file"]}")));

        Assert.Equal("true", $"{Ask("fileAction", $$"""{"path":"{{file}}","action":"delete"}""")["result"]}");
        Assert.Equal("file not exists", $"{Ask("fileAction", $$"""{"path":"{{file}}","action":"delete"}""")["message"]}");
    }

    [Fact]
    public void AnUploadTakesItsPlaceWhenItIsWhole()
    {
        string file = Path.Combine(data, "upload.txt");
        File.WriteAllText(file, "old");
        Assert.Equal("true", Chunk(0));
        Assert.Equal("false", Chunk(2));
        Assert.Contains("upload fail", TakeProblem());
        Assert.Equal("true", Chunk(1));
        Assert.Equal("old", File.ReadAllText(file));
        Assert.Equal("true", Chunk(2));
        Assert.Equal("part0part1part2", File.ReadAllText(file));

        Chunk(0);
        Assert.True(File.Exists(file + ".pellixupload"));
        Ask("uploadfile", """{"closeUpload":"true"}""");
        Assert.False(File.Exists(file + ".pellixupload"));
        Assert.Equal("part0part1part2", File.ReadAllText(file));

        File.Delete(file);
        Directory.CreateDirectory(file);
        Assert.Equal(["true", "true", "false"], [Chunk(0), Chunk(1), Chunk(2)]);
        Assert.Contains("No permission", TakeProblem());
        Assert.False(File.Exists(file + ".pellixupload"));
        Directory.Delete(file);

        string folder = Directory.CreateDirectory(Path.Combine(data, "gone")).FullName;
        file = Path.Combine(folder, "upload.txt");
        Chunk(0);
        Directory.Delete(folder, recursive: true);
        Assert.Equal("true", $"{Ask("uploadfile", """{"closeUpload":"true"}""")["result"]}");

        string Chunk(int index)
        {
            string part = Convert.ToBase64String(Encoding.UTF8.GetBytes($"part{index}"));
            return $"{Ask("uploadfile", $$"""{"chunk":"data:text;base64,{{part}}","chunkIndex":{{index}},"totalChunks":3,"filePath":"{{file}}"}""")["result"]}";
        }
    }

    [Theory]
    [InlineData("../")]
    [InlineData("/etc")]
    [InlineData("Account")]
    [InlineData("/etc\\n[info] forged")]
    public void OtherFoldersAreOutOfReach(string folder)
    {
        Directory.CreateDirectory(Path.Combine(data, "Account"));
        foreach (string action in new[] { "create", "delete", "getFiles" })
        {
            Assert.Equal("false", $"{Ask("directoryAction", $$"""{"path":"{{folder}}","action":"{{action}}"}""")["result"]}");
            CheckProblem();
        }
        string file = Path.Combine(folder, "hostname");
        Assert.Equal("false", $"{Ask("fileAction", $$"""{"path":"{{file}}","action":"get"}""")["result"]}");
        Assert.Equal("false", $"{Ask("fileAction", $$"""{"path":"{{file}}","action":"delete"}""")["result"]}");
        CheckProblem();
        Assert.Equal(
            "false",
            $"{Ask("uploadfile", $$"""{"chunk":",","chunkIndex":0,"totalChunks":1,"filePath":"{{file}}"}""")["result"]}"
        );
        CheckProblem();

        // The message has a single line, so a path cannot forge additional log lines.
        void CheckProblem() => Assert.Matches("^.*Access to .* is not permitted.*$", TakeProblem());
    }

    [Theory]
    [InlineData("eA==", 1, "x")]
    [InlineData("data:;base64,", 0, "")]
    public void WhatCountsAsSentIsThere(string chunk, int chunks, string expected)
    {
        string file = Path.Combine(data, "sent.txt");
        string request = $$"""{"chunk":"{{chunk}}","chunkIndex":0,"totalChunks":{{chunks}},"filePath":"{{file}}"}""";
        Assert.Equal("true", $"{Ask("uploadfile", request)["result"]}");
        Assert.Equal(expected, File.ReadAllText(file));
        File.Delete(file);
    }

    [Theory]
    [InlineData("Ambrix/os.py")]
    [InlineData("shaders/driver/program")]
    [InlineData("start.profile")]
    public void OnlyWhoMayRunCommandsCanChangeCode(string name)
    {
        string file = Path.Combine(data, name);
        string request = $$"""{"chunk":",","chunkIndex":0,"totalChunks":1,"filePath":"{{file}}"}""";
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        Assert.Equal("false", $"{Ask("uploadfile", request)["result"]}");
        Assert.Contains("is not permitted", TakeProblem());
        settings.Allows = true;
        Assert.Equal("true", $"{Ask("uploadfile", request)["result"]}");
        File.Delete(file);
    }

    [Fact]
    public void ListsBeginWithTheNewest()
    {
        string folder = Directory.CreateDirectory(Path.Combine(data, "logs", "below")).Parent!.FullName;
        settings.Logs = folder;
        for (int i = 0; i < 12; i++)
        {
            string file = Path.Combine(folder, i % 2 == 0 ? "below" : "", $"{i}.log");
            File.WriteAllText(file, "");
            File.SetLastWriteTimeUtc(file, new(2020, 1, 1, 0, i, 0, DateTimeKind.Utc));
        }
        JsonObject listed = Ask("logFileList", """{"offset":5,"limit":10}""");
        Assert.Equal("12", $"{listed["total"]}");
        Assert.Equal(
            ["6.log", "5.log", "4.log", "3.log", "2.log", "1.log", "0.log"],
            listed["list"]!.AsArray().Select(file => Path.GetFileName($"{file!["path"]}"))
        );
        JsonObject answer = Ask("directoryAction", $$"""{"path":"{{folder}}","action":"getFiles"}""");
        Assert.Equal(["fileList", "directoryList", "result"], answer.Select(member => member.Key).Take(3));
        Assert.Equal("11.log", $"{answer["fileList"]![0]!["name"]}");
        Assert.Equal("below", $"{answer["directoryList"]![0]!["name"]}");
    }

    JsonObject Ask(string name, string param)
    {
        Send(name, param);
        return Take(1)[0];
    }

    void Send(string name, string param) =>
        Ask($$"""{"method":"v1.{{name}}.request","requestId":"5","params":{{param}}}""", false);

    JsonObject Ask(string request, bool waits = true)
    {
        _ = Task.Run(() =>
            requests.Answer(
                Encoding.UTF8.GetBytes(request),
                (answer, _) =>
                {
                    answers.Enqueue(JsonNode.Parse(DeskRequests.Write(answer))!.AsObject());
                    return Task.CompletedTask;
                }
            )
        );
        if (!waits)
            return [];
        FramesUntil(() => !answers.IsEmpty);
        return answers.TryDequeue(out JsonObject? answer) ? answer : throw new InvalidOperationException();
    }

    /// <summary>Waits for responses and returns their parameters.</summary>
    JsonObject[] Take(int count)
    {
        FramesUntil(() => answers.Count >= count);
        return [.. Enumerable.Range(0, count).Select(_ => answers.TryDequeue(out var next) ? next["params"]!.AsObject() : [])];
    }

    public override void Dispose()
    {
        requests.Dispose();
        base.Dispose();
    }

    sealed class Echo : IScriptExecutor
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
    public bool Allows;
    public string Address = "";
    public string Logs = Application.persistentDataPath;

    public override string ProjectKey => "Secret5Key";
    public override string ServiceUri => Address;
    public override bool AllowsCommands => Allows;
    public override string LogDirectory => Logs;
}
