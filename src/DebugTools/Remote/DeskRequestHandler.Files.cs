using System.Globalization;
using System.Text;
using System.Text.Json.Nodes;
using Engine;
using Logging;
using VoskEngine;

namespace Pellix;

// Logs, files and directories. ClientDirectories determines which of them are accessible.
sealed partial class DeskRequestHandler
{
    const int FILE_CHUNK_SIZE = 102400;

    /// <summary>Links are skipped, because they may lead out of the directory or form a circle.</summary>
    static readonly EnumerationOptions recursiveOptions = new()
    {
        RecurseSubdirectories = true,
        AttributesToSkip = FileAttributes.ReparsePoint,
        IgnoreInaccessible = true,
    };

    string GetWritablePath(string path) => ClientDirectories.GetWritablePath(path, allowCode: settings.AllowsCommands);

    JsonObject ListLogs(Call call)
    {
        Debug.Log("HandleLogFileListRequest");
        int offset = GetIntFromJsonData(call.Parameters["offset"], 0);
        int limit = GetIntFromJsonData(call.Parameters["limit"], 100);
        ArgumentOutOfRangeException.ThrowIfNegative(offset);
        ArgumentOutOfRangeException.ThrowIfNegative(limit);
        var directory = new DirectoryInfo(ClientDirectories.GetReadablePath(settings.LogDirectory));
        if (!directory.Exists)
        {
            Debug.Log("HandleLogFileListRequest, log directory not exists");
            return new() { ["list"] = new JsonArray(), ["total"] = 0 };
        }
        FileInfo[] logFiles =
        [
            .. directory
                .EnumerateFiles("*", recursiveOptions)
                .Where(file => !ClientDirectories.IsProtected(file.FullName))
                .OrderByDescending(file => file.LastWriteTimeUtc),
        ];
        Debug.Log($"HandleLogFileListRequest, file count: {logFiles.Length}");
        var entries = logFiles
            .Skip(offset)
            .Take(limit)
            .Select(file => new JsonObject
            {
                ["path"] = file.FullName,
                ["size"] = file.Length,
                ["time"] = FormatTime(file),
            });
        return new() { ["list"] = new JsonArray([.. entries]), ["total"] = logFiles.Length };
    }

    async Task<JsonObject?> SendLog(Call call)
    {
        string path = ToText(call.Parameters["path"]);
        Debug.Log("HandleLogFileDataRequest, file path: " + Printable.Escape(path));
        await pendingFiles.Writer.WriteAsync(Send).ConfigureAwait(false);
        return null;

        async Task Send()
        {
            try
            {
                string file = ClientDirectories.GetReadablePath(path);
                if (!File.Exists(file))
                    await SendChunk(Encoding.UTF8.GetBytes($"file {path} not found"), 0, true).ConfigureAwait(false);
                else
                    await ReadChunks(file, SendChunk).ConfigureAwait(false);
            }
            catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
            {
                await SendChunk(Encoding.UTF8.GetBytes($"读取日志文件失败：\n{exception}\n{exception.Message}"), 0, true)
                    .ConfigureAwait(false);
            }
        }

        Task SendChunk(ReadOnlyMemory<byte> data, int index, bool isLast) =>
            call.Send(
                CreateResponse(
                    call,
                    new()
                    {
                        ["file"] = JsonValue.Create(data.ToArray()),
                        ["path"] = path,
                        ["type"] = "log",
                        ["start"] = index == 0,
                        ["end"] = isLast,
                    }
                ),
                SendChannel.FILE
            );
    }

    async Task<JsonObject?> HandleFileAction(Call call)
    {
        string path = ToText(call.Parameters["path"]);
        string action = ToText(call.Parameters["action"]);
        Debug.Log(Printable.Escape($"HandleFileActionRequest, file path: {path} action {action}"));
        if (action == "delete")
            return DeleteFile(call.Id, path);
        if (action != "get")
            return CreateFileResult(call.Id, path, action, false, "action must get or delete");
        await pendingFiles.Writer.WriteAsync(() => SendFile(call, path)).ConfigureAwait(false);
        return null;
    }

    /// <summary>
    /// Sends a file. The final answer follows the last chunk, so that an incomplete file is never reported as sent.
    /// </summary>
    async Task SendFile(Call call, string path)
    {
        JsonObject result;
        try
        {
            string file = ClientDirectories.GetReadablePath(path);
            if (File.Exists(file))
            {
                await ReadChunks(file, SendChunk).ConfigureAwait(false);
                result = CreateFileResult(call.Id, path, "get", true, $"get {path} suc");
            }
            else
                result = CreateFailure($"file {path} not found");
        }
        catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
        {
            result = CreateFailure($"读取文件失败：\n{exception}\n{exception.Message}");
        }
        await call.Send(CreateResponse(call, result), SendChannel.FILE).ConfigureAwait(false);

        Task SendChunk(ReadOnlyMemory<byte> data, int index, bool isLast) =>
            call.Send(
                CreateResponse(
                    call,
                    new()
                    {
                        ["file"] = JsonValue.Create(data.ToArray()),
                        ["path"] = path,
                        ["start"] = index == 0,
                        ["end"] = isLast,
                        ["chunkIndex"] = index,
                        ["result"] = true,
                        ["requestId"] = call.Id,
                        ["message"] = "file streaming",
                        ["action"] = "get",
                    }
                ),
                SendChannel.FILE
            );

        JsonObject CreateFailure(string message) =>
            new()
            {
                ["file"] = Convert.ToBase64String(Encoding.UTF8.GetBytes(message)),
                ["path"] = path,
                ["start"] = true,
                ["end"] = true,
                ["result"] = false,
                ["message"] = message,
                ["requestId"] = call.Id,
                ["action"] = "get",
            };
    }

    JsonObject DeleteFile(string id, string path)
    {
        try
        {
            string file = GetWritablePath(path);
            if (!File.Exists(file))
            {
                Debug.Log(Printable.Escape($"file not exists path: {path} action delete"));
                return CreateFileResult(id, path, "delete", false, "file not exists");
            }
            File.Delete(file);
            Debug.Log(Printable.Escape($"delete {path} suc"));
            return CreateFileResult(id, path, "delete", true, $"delete {path} suc");
        }
        catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
        {
            Debug.LogError(Printable.Escape($"file delete error path: {path} action delete; {exception}"));
            return CreateFileResult(id, path, "delete", false, $"file not exists;error:{exception}");
        }
    }

    static JsonObject CreateFileResult(string id, string path, string action, bool result, string message) =>
        new()
        {
            ["result"] = result,
            ["requestId"] = id,
            ["message"] = message,
            ["action"] = action,
            ["path"] = path,
        };

    JsonObject HandleDirectoryAction(Call call)
    {
        string path = ToText(call.Parameters["path"]);
        string action = ToText(call.Parameters["action"]);
        const string SuccessMessage = "HandleDirectoryActionRequest suc";
        try
        {
            switch (action)
            {
                case "create":
                    string newDirectory = GetWritablePath(path);
                    if (Directory.Exists(newDirectory))
                        return CreateDirectoryResult(call, false, path + " path exists already");
                    Directory.CreateDirectory(newDirectory);
                    Debug.Log("pellix create directory suc :" + Printable.Escape(path));
                    return CreateDirectoryResult(call, true, SuccessMessage);
                case "delete":
                    string oldDirectory = GetWritablePath(path);
                    if (!Directory.Exists(oldDirectory))
                        return CreateDirectoryResult(call, false, path + " path not exists");
                    Directory.Delete(oldDirectory, recursive: true);
                    Debug.Log("pellix delete directory suc :" + Printable.Escape(path));
                    return CreateDirectoryResult(call, true, SuccessMessage);
                case "getFiles":
                    string listedPath = path == "~" ? settings.FileStreamDirectory : path;
                    Debug.Log(Printable.Escape($"HandleDirectoryActionRequest Get {listedPath}files"));
                    return ListDirectory(call, listedPath);
                default:
                    return CreateDirectoryResult(call, false, "action must is create or delete");
            }
        }
        catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
        {
            string message = $"HandleDirectoryActionRequest path:{path} action:{action} fail:{exception}";
            Debug.LogError(Printable.Escape(message));
            return CreateDirectoryResult(call, false, message);
        }
    }

    static JsonObject ListDirectory(Call call, string path)
    {
        var directory = new DirectoryInfo(ClientDirectories.GetReadablePath(path));
        if (!directory.Exists)
            return CreateDirectoryResult(call, false, path + " is not exist");
        var entries = directory
            .GetFiles()
            .OrderByDescending(file => file.LastWriteTimeUtc)
            .Select(file => DescribeEntry(file, file.Length));
        JsonObject result = CreateDirectoryResult(call, true, "getFiles suc");
        result.Insert(0, "fileList", new JsonArray([.. entries]));
        result.Insert(
            1,
            "directoryList",
            new JsonArray([.. directory.GetDirectories().Select(subdirectory => DescribeEntry(subdirectory, 0))])
        );
        result["fileStreamDirectory"] = path;
        return result;
    }

    static JsonObject CreateDirectoryResult(Call call, bool result, string message) =>
        new()
        {
            ["result"] = result,
            ["action"] = ToText(call.Parameters["action"]),
            ["requestId"] = call.Id,
            ["message"] = message,
            ["path"] = ToText(call.Parameters["path"]),
        };

    static JsonObject DescribeEntry(FileSystemInfo entry, long size) =>
        new()
        {
            ["path"] = entry.FullName,
            ["size"] = size,
            ["name"] = entry.Name,
            ["time"] = FormatTime(entry),
        };

    static string FormatTime(FileSystemInfo entry) => entry.LastWriteTime.ToString(CultureInfo.InvariantCulture);

    async Task SendPendingFiles()
    {
        await foreach (var sendNext in pendingFiles.Reader.ReadAllAsync().ConfigureAwait(false))
        {
            try
            {
                await sendNext().ConfigureAwait(false);
            }
            catch (Exception exception)
            {
                Debug.LogWarning("Cannot send a file: " + Printable.Escape(exception.Message));
            }
        }
    }

    /// <summary>
    /// Reads a file in chunks. The last chunk is shorter than the others and may be empty. The file may grow in the meantime.
    /// </summary>
    static async Task ReadChunks(string path, Func<ReadOnlyMemory<byte>, int, bool, Task> sendChunk)
    {
        await using var file = new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.ReadWrite, bufferSize: 0);
        byte[] chunk = new byte[FILE_CHUNK_SIZE];
        for (int index = 0, length = FILE_CHUNK_SIZE; length == FILE_CHUNK_SIZE; index++)
        {
            length = await file.ReadAtLeastAsync(chunk, FILE_CHUNK_SIZE, throwOnEndOfStream: false).ConfigureAwait(false);
            await sendChunk(chunk.AsMemory(0, length), index, length < FILE_CHUNK_SIZE).ConfigureAwait(false);
        }
    }
}
