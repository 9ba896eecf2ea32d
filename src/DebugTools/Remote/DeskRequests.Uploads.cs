using System.Text.Json.Nodes;
using Engine;
using Logging;

namespace Pellix;

// Files that the debug desk sends in chunks. They are written to a temporary file next to the target, which is only replaced when
// the upload is complete.
sealed partial class DeskRequests
{
    string m_UploadFilePath = "";
    string m_UploadCommonFilePath = "";
    int m_UploadFilechunkIndex;
    int m_UploadFiletotalChunks;
    FileStream? m_FileStream;

    JsonObject TakeChunk(Call call)
    {
        if (bool.TryParse(Text(call.Param["closeUpload"]), out bool close) && close)
        {
            EndUpload();
            return Answer(true, -1, "revice close upload cmd");
        }
        int chunkIndex = int.Parse(Text(call.Param["chunkIndex"]));
        int totalChunks = int.Parse(Text(call.Param["totalChunks"]));
        string filePath = Text(call.Param["filePath"]);
        string[] parts = Text(call.Param["chunk"]).Split(',');
        try
        {
            if (chunkIndex == 0)
                BeginUpload(filePath, totalChunks);
            else if (
                m_FileStream is null
                || chunkIndex != m_UploadFilechunkIndex
                || filePath != m_UploadFilePath
                || totalChunks != m_UploadFiletotalChunks
                || chunkIndex >= totalChunks
            )
            {
                string message =
                    $"{m_UploadFilePath} upload fail;m_UploadFilechunkIndex: {m_UploadFilechunkIndex}, chunkIndex: {chunkIndex}, "
                    + $"filePath:{filePath}, totalChunks:{totalChunks} m_UploadFiletotalChunks:{m_UploadFiletotalChunks}";
                Debug.LogError(Printable.Quote(message));
                return Answer(false, chunkIndex, message);
            }
            // The encoding may be specified before a comma.
            m_FileStream!.Write(Convert.FromBase64String(parts.Length > 1 ? parts[1] : parts[0]));
            m_UploadFilechunkIndex = chunkIndex + 1;
            // An empty file may have no chunks at all.
            if (m_UploadFilechunkIndex >= totalChunks)
                FinishUpload();
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or FormatException)
        {
            string message = $"No permission for this folder: {filePath} ,error: {fault}";
            Debug.LogError(Printable.Quote(message));
            EndUpload();
            return Answer(false, chunkIndex, message);
        }
        JsonObject answer = Answer(true, chunkIndex, "suc");
        answer.Insert(3, "totalChunks", totalChunks);
        return answer;

        JsonObject Answer(bool result, int index, string message) =>
            new()
            {
                ["result"] = result,
                ["requestId"] = call.Id,
                ["index"] = index,
                ["message"] = message,
            };
    }

    void BeginUpload(string filePath, int totalChunks)
    {
        EndUpload();
        string target = Writable(filePath);
        string common = target + ".pellixupload";
        File.Delete(common);
        m_FileStream = new(common, FileMode.CreateNew, FileAccess.Write);
        (m_UploadFilePath, m_UploadCommonFilePath, m_UploadFiletotalChunks) = (filePath, common, totalChunks);
    }

    void FinishUpload()
    {
        m_FileStream!.Flush(flushToDisk: true);
        m_FileStream.Dispose();
        File.Move(m_UploadCommonFilePath, Writable(m_UploadFilePath), overwrite: true);
        m_FileStream = null;
    }

    /// <summary>Cancels an incomplete upload.</summary>
    void EndUpload()
    {
        if (m_FileStream is null)
            return;
        m_FileStream.Dispose();
        m_FileStream = null;
        // The directory may have been deleted in the meantime.
        if (!File.Exists(m_UploadCommonFilePath))
            return;
        File.Delete(m_UploadCommonFilePath);
        Debug.Log("closeUpload ,delete file " + Printable.Quote(m_UploadCommonFilePath));
    }
}
