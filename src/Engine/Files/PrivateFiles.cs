namespace Engine;

/// <summary>Files and folders that are the player's alone: no other user of the machine can look into them.</summary>
public static class PrivateFiles
{
    const UnixFileMode OfFiles = UnixFileMode.UserRead | UnixFileMode.UserWrite;
    const UnixFileMode OfFolders = OfFiles | UnixFileMode.UserExecute;

    /// <summary>Makes the folder, or closes it to others if it is there.</summary>
    public static DirectoryInfo MakeFolder(string path)
    {
        if (OperatingSystem.IsWindows())
            return Directory.CreateDirectory(path);
        DirectoryInfo folder = Directory.CreateDirectory(path, OfFolders);
        if (folder.UnixFileMode != OfFolders)
        {
            try
            {
                folder.UnixFileMode = OfFolders;
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException)
            {
                // The disk knows no such rights, or the folder is another user's, who then decides.
            }
        }
        return folder;
    }

    /// <summary>Opens a new file to write to, which nobody else can read from the first moment on.</summary>
    public static FileStream Create(string path)
    {
        // One that is there would keep its rights.
        File.Delete(path);
        var options = new FileStreamOptions
        {
            Mode = FileMode.CreateNew,
            Access = FileAccess.Write,
            BufferSize = 0,
        };
        if (!OperatingSystem.IsWindows())
            options.UnixCreateMode = OfFiles;
        return new(path, options);
    }
}
