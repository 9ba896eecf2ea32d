using System.Text.Json.Nodes;
using Engine;
using Logging;

namespace Pellix;

// Files that the debug desk sends in chunks. They are written to a temporary file next to the target, which is only replaced when
// the upload is complete.
sealed partial class DeskRequestHandler
{
    string uploadPath = "";
    string temporaryUploadPath = "";
    int nextChunkIndex;
    int uploadChunkCount;
    FileStream? uploadStream;

    JsonObject ReceiveChunk(Call call)
    {
        if (bool.TryParse(ToText(call.Parameters["closeUpload"]), out bool isCanceled) && isCanceled)
        {
            CancelUpload();
            return CreateResult(true, -1, "revice close upload cmd");
        }
        int chunkIndex = int.Parse(ToText(call.Parameters["chunkIndex"]));
        int totalChunks = int.Parse(ToText(call.Parameters["totalChunks"]));
        string filePath = ToText(call.Parameters["filePath"]);
        string[] parts = ToText(call.Parameters["chunk"]).Split(',');
        try
        {
            if (chunkIndex == 0)
                StartUpload(filePath, totalChunks);
            else if (
                uploadStream is null
                || chunkIndex != nextChunkIndex
                || filePath != uploadPath
                || totalChunks != uploadChunkCount
                || chunkIndex >= totalChunks
            )
            {
                string message =
                    $"{uploadPath} upload fail;m_UploadFilechunkIndex: {nextChunkIndex}, chunkIndex: {chunkIndex}, "
                    + $"filePath:{filePath}, totalChunks:{totalChunks} m_UploadFiletotalChunks:{uploadChunkCount}";
                Debug.LogError(Printable.Escape(message));
                return CreateResult(false, chunkIndex, message);
            }
            // The encoding may be specified before a comma.
            uploadStream!.Write(Convert.FromBase64String(parts.Length > 1 ? parts[1] : parts[0]));
            nextChunkIndex = chunkIndex + 1;
            // An empty file may have no chunks at all.
            if (nextChunkIndex >= totalChunks)
                FinishUpload();
        }
        catch (Exception exception) when (exception is IOException or UnauthorizedAccessException or FormatException)
        {
            string message = $"No permission for this folder: {filePath} ,error: {exception}";
            Debug.LogError(Printable.Escape(message));
            CancelUpload();
            return CreateResult(false, chunkIndex, message);
        }
        JsonObject response = CreateResult(true, chunkIndex, "suc");
        response.Insert(3, "totalChunks", totalChunks);
        return response;

        JsonObject CreateResult(bool result, int index, string message) =>
            new()
            {
                ["result"] = result,
                ["requestId"] = call.Id,
                ["index"] = index,
                ["message"] = message,
            };
    }

    void StartUpload(string filePath, int totalChunks)
    {
        CancelUpload();
        string target = GetWritablePath(filePath);
        string temporaryPath = target + ".pellixupload";
        File.Delete(temporaryPath);
        uploadStream = new(temporaryPath, FileMode.CreateNew, FileAccess.Write);
        (uploadPath, temporaryUploadPath, uploadChunkCount) = (filePath, temporaryPath, totalChunks);
    }

    void FinishUpload()
    {
        uploadStream!.Flush(flushToDisk: true);
        uploadStream.Dispose();
        File.Move(temporaryUploadPath, GetWritablePath(uploadPath), overwrite: true);
        uploadStream = null;
    }

    /// <summary>Cancels an incomplete upload.</summary>
    void CancelUpload()
    {
        if (uploadStream is null)
            return;
        uploadStream.Dispose();
        uploadStream = null;
        // The directory may have been deleted in the meantime.
        if (!File.Exists(temporaryUploadPath))
            return;
        File.Delete(temporaryUploadPath);
        Debug.Log("closeUpload ,delete file " + Printable.Escape(temporaryUploadPath));
    }
}
