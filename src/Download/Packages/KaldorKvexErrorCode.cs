namespace Kaldor;

/// <summary>The error codes for the file list of a package.</summary>
public static class KaldorKvexErrorCode
{
    public const int kKvexPathIsEmpty = -507000;
    public const int kIsNotKvexFile = -507001;
    public const int kVersionError = -507002;
    public const int kKvexHeaderError = -507003;
    public const int kFileCountError = -507004;
    public const int kKvexUnKnownFlagError = -507009;
    public const int kGzipError = -508100;
}
