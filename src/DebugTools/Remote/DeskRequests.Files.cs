using System.Globalization;
using System.Text;
using System.Text.Json.Nodes;
using Engine;
using Logging;
using VoskEngine;

namespace Pellix;

// Logs, files and directories. ClientFolders determines which of them are accessible.
sealed partial class DeskRequests
{
    const int FILE_CHUNK_SIZE = 102400;

    /// <summary>Links are skipped, because they may lead out of the directory or form a circle.</summary>
    static readonly EnumerationOptions everywhere = new()
    {
        RecurseSubdirectories = true,
        AttributesToSkip = FileAttributes.ReparsePoint,
        IgnoreInaccessible = true,
    };

    string Writable(string path) => ClientFolders.Writable(path, withCode: settings.AllowsCommands);

    JsonObject ListLogs(Call call)
    {
        Debug.Log("HandleLogFileListRequest");
        int offset = GetIntFromJsonData(call.Param["offset"], 0);
        int limit = GetIntFromJsonData(call.Param["limit"], 100);
        ArgumentOutOfRangeException.ThrowIfNegative(offset);
        ArgumentOutOfRangeException.ThrowIfNegative(limit);
        var folder = new DirectoryInfo(ClientFolders.Readable(settings.LogDirectory));
        if (!folder.Exists)
        {
            Debug.Log("HandleLogFileListRequest, log directory not exists");
            return new() { ["list"] = new JsonArray(), ["total"] = 0 };
        }
        FileInfo[] all =
        [
            .. folder
                .EnumerateFiles("*", everywhere)
                .Where(file => !ClientFolders.IsKept(file.FullName))
                .OrderByDescending(file => file.LastWriteTimeUtc),
        ];
        Debug.Log($"HandleLogFileListRequest, file count: {all.Length}");
        var listed = all.Skip(offset)
            .Take(limit)
            .Select(file => new JsonObject
            {
                ["path"] = file.FullName,
                ["size"] = file.Length,
                ["time"] = Time(file),
            });
        return new() { ["list"] = new JsonArray([.. listed]), ["total"] = all.Length };
    }

    async Task<JsonObject?> SendLog(Call call)
    {
        string path = Text(call.Param["path"]);
        Debug.Log("HandleLogFileDataRequest, file path: " + Printable.Quote(path));
        await files.Writer.WriteAsync(Send).ConfigureAwait(false);
        return null;

        async Task Send()
        {
            try
            {
                string file = ClientFolders.Readable(path);
                if (!File.Exists(file))
                    await SendChunk(Encoding.UTF8.GetBytes($"file {path} not found"), 0, true).ConfigureAwait(false);
                else
                    await ReadChunks(file, SendChunk).ConfigureAwait(false);
            }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
            {
                await SendChunk(Encoding.UTF8.GetBytes($"读取日志文件失败：\n{fault}\n{fault.Message}"), 0, true)
                    .ConfigureAwait(false);
            }
        }

        Task SendChunk(ReadOnlyMemory<byte> data, int index, bool isLast) =>
            call.Send(
                Reply(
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

    async Task<JsonObject?> ActOnFile(Call call)
    {
        string path = Text(call.Param["path"]);
        string action = Text(call.Param["action"]);
        Debug.Log(Printable.Quote($"HandleFileActionRequest, file path: {path} action {action}"));
        if (action == "delete")
            return DeleteFile(call.Id, path);
        if (action != "get")
            return FileResult(call.Id, path, action, false, "action must get or delete");
        await files.Writer.WriteAsync(() => SendFile(call, path)).ConfigureAwait(false);
        return null;
    }

    /// <summary>
    /// Sends a file. The final answer follows the last chunk, so that an incomplete file is never reported as sent.
    /// </summary>
    async Task SendFile(Call call, string path)
    {
        JsonObject answer;
        try
        {
            string file = ClientFolders.Readable(path);
            if (File.Exists(file))
            {
                await ReadChunks(file, SendChunk).ConfigureAwait(false);
                answer = FileResult(call.Id, path, "get", true, $"get {path} suc");
            }
            else
                answer = Failure($"file {path} not found");
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            answer = Failure($"读取文件失败：\n{fault}\n{fault.Message}");
        }
        await call.Send(Reply(call, answer), SendChannel.FILE).ConfigureAwait(false);

        Task SendChunk(ReadOnlyMemory<byte> data, int index, bool isLast) =>
            call.Send(
                Reply(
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

        JsonObject Failure(string message) =>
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
            string file = Writable(path);
            if (!File.Exists(file))
            {
                Debug.Log(Printable.Quote($"file not exists path: {path} action delete"));
                return FileResult(id, path, "delete", false, "file not exists");
            }
            File.Delete(file);
            Debug.Log(Printable.Quote($"delete {path} suc"));
            return FileResult(id, path, "delete", true, $"delete {path} suc");
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            Debug.LogError(Printable.Quote($"file delete error path: {path} action delete; {fault}"));
            return FileResult(id, path, "delete", false, $"file not exists;error:{fault}");
        }
    }

    static JsonObject FileResult(string id, string path, string action, bool result, string message) =>
        new()
        {
            ["result"] = result,
            ["requestId"] = id,
            ["message"] = message,
            ["action"] = action,
            ["path"] = path,
        };

    JsonObject ActOnDirectory(Call call)
    {
        string path = Text(call.Param["path"]);
        string action = Text(call.Param["action"]);
        const string Done = "HandleDirectoryActionRequest suc";
        try
        {
            switch (action)
            {
                case "create":
                    string made = Writable(path);
                    if (Directory.Exists(made))
                        return DirectoryResult(call, false, path + " path exists already");
                    Directory.CreateDirectory(made);
                    Debug.Log("pellix create directory suc :" + Printable.Quote(path));
                    return DirectoryResult(call, true, Done);
                case "delete":
                    string old = Writable(path);
                    if (!Directory.Exists(old))
                        return DirectoryResult(call, false, path + " path not exists");
                    Directory.Delete(old, recursive: true);
                    Debug.Log("pellix delete directory suc :" + Printable.Quote(path));
                    return DirectoryResult(call, true, Done);
                case "getFiles":
                    string folder = path == "~" ? settings.FileStreamDirectory : path;
                    Debug.Log(Printable.Quote($"HandleDirectoryActionRequest Get {folder}files"));
                    return ListFolder(call, folder);
                default:
                    return DirectoryResult(call, false, "action must is create or delete");
            }
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            string message = $"HandleDirectoryActionRequest path:{path} action:{action} fail:{fault}";
            Debug.LogError(Printable.Quote(message));
            return DirectoryResult(call, false, message);
        }
    }

    static JsonObject ListFolder(Call call, string folder)
    {
        var there = new DirectoryInfo(ClientFolders.Readable(folder));
        if (!there.Exists)
            return DirectoryResult(call, false, folder + " is not exist");
        var listed = there.GetFiles().OrderByDescending(file => file.LastWriteTimeUtc).Select(file => Entry(file, file.Length));
        JsonObject answer = DirectoryResult(call, true, "getFiles suc");
        answer.Insert(0, "fileList", new JsonArray([.. listed]));
        answer.Insert(1, "directoryList", new JsonArray([.. there.GetDirectories().Select(below => Entry(below, 0))]));
        answer["fileStreamDirectory"] = folder;
        return answer;
    }

    static JsonObject DirectoryResult(Call call, bool result, string message) =>
        new()
        {
            ["result"] = result,
            ["action"] = Text(call.Param["action"]),
            ["requestId"] = call.Id,
            ["message"] = message,
            ["path"] = Text(call.Param["path"]),
        };

    static JsonObject Entry(FileSystemInfo entry, long size) =>
        new()
        {
            ["path"] = entry.FullName,
            ["size"] = size,
            ["name"] = entry.Name,
            ["time"] = Time(entry),
        };

    static string Time(FileSystemInfo entry) => entry.LastWriteTime.ToString(CultureInfo.InvariantCulture);

    async Task SendFiles()
    {
        await foreach (var sendNext in files.Reader.ReadAllAsync().ConfigureAwait(false))
        {
            try
            {
                await sendNext().ConfigureAwait(false);
            }
            catch (Exception fault)
            {
                Debug.LogWarning("Cannot send a file: " + Printable.Quote(fault.Message));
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
