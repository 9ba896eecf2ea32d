namespace Engine;

/// <summary>Creates files and folders that only the current user of the computer can read.</summary>
public static class PrivateFiles
{
    const UnixFileMode FilePermissions = UnixFileMode.UserRead | UnixFileMode.UserWrite;
    const UnixFileMode DirectoryPermissions = FilePermissions | UnixFileMode.UserExecute;

    /// <summary>
    /// Creates a folder that only the current user can access, or restricts the permissions of an existing one if possible.
    /// </summary>
    public static DirectoryInfo CreateDirectory(string path)
    {
        if (OperatingSystem.IsWindows())
            return Directory.CreateDirectory(path);
        DirectoryInfo directory = Directory.CreateDirectory(path, DirectoryPermissions);
        if (directory.UnixFileMode != DirectoryPermissions)
        {
            try
            {
                directory.UnixFileMode = DirectoryPermissions;
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException)
            {
                // The file system does not support permissions, or the folder belongs to another user, who decides about them.
            }
        }
        return directory;
    }

    /// <summary>
    /// Creates a file for writing, replacing an existing one. Other users can never read the file, not even while it is being
    /// created.
    /// </summary>
    public static FileStream Create(string path)
    {
        // An existing file would keep its permissions.
        File.Delete(path);
        var options = new FileStreamOptions
        {
            Mode = FileMode.CreateNew,
            Access = FileAccess.Write,
            BufferSize = 0,
        };
        if (!OperatingSystem.IsWindows())
            options.UnixCreateMode = FilePermissions;
        return new(path, options);
    }
}
