using System.Security.Cryptography;
using Interpreter.Binding;

namespace Modules.Dido;

// Overloads that return an error in their last argument instead of throwing an exception.
public sealed partial class TlsContext
{
    [Py]
    public void SetOptions(long options, ref ErrorCode ec) => ec = CatchErrors(() => SetOptions(options));

    [Py]
    public void ClearOptions(long options, ref ErrorCode ec) => ec = CatchErrors(() => ClearOptions(options));

    [Py]
    public void SetVerifyMode(int mode, ref ErrorCode ec) => ec = CatchErrors(() => SetVerifyMode(mode));

    [Py]
    public void SetVerifyDepth(int depth, ref ErrorCode ec) => ec = CatchErrors(() => SetVerifyDepth(depth));

    [Py]
    public void AddCertificateAuthority(byte[] certificate, ref ErrorCode ec) =>
        ec = CatchErrors(() => AddCertificateAuthority(certificate));

    [Py]
    public void LoadVerifyFile(string file, ref ErrorCode ec) => ec = CatchErrors(() => LoadVerifyFile(file));

    [Py]
    public void AddVerifyPath(string directory, ref ErrorCode ec) => ec = CatchErrors(() => AddVerifyPath(directory));

    [Py]
    public void SetDefaultVerifyPaths(ref ErrorCode ec) => ec = CatchErrors(() => SetDefaultVerifyPaths());

    [Py]
    public void UseCertificateChain(byte[] chain, ref ErrorCode ec) => ec = CatchErrors(() => UseCertificateChain(chain));

    [Py]
    public void UseCertificateChainFile(string file, ref ErrorCode ec) => ec = CatchErrors(() => UseCertificateChainFile(file));

    [Py]
    public void UseCertificateFile(string file, TlsFileFormat format, ref ErrorCode ec) =>
        ec = CatchErrors(() => UseCertificateFile(file, format));

    [Py]
    public void UsePrivateKey(byte[] key, TlsFileFormat format, ref ErrorCode ec) =>
        ec = CatchErrors(() => UsePrivateKey(key, format));

    [Py]
    public void UsePrivateKeyFile(string file, TlsFileFormat format, ref ErrorCode ec) =>
        ec = CatchErrors(() => UsePrivateKeyFile(file, format));

    [Py]
    public void UseRsaPrivateKey(byte[] key, TlsFileFormat format, ref ErrorCode ec) =>
        ec = CatchErrors(() => UseRsaPrivateKey(key, format));

    [Py]
    public void UseRsaPrivateKeyFile(string file, TlsFileFormat format, ref ErrorCode ec) =>
        ec = CatchErrors(() => UseRsaPrivateKeyFile(file, format));

    [Py]
    public void UseTmpDh(byte[] parameters, ref ErrorCode ec) => ec = CatchErrors(() => UseTmpDh(parameters));

    [Py]
    public void UseTmpDhFile(string file, ref ErrorCode ec) => ec = CatchErrors(() => UseTmpDhFile(file));

    static ErrorCode CatchErrors(Action operation)
    {
        try
        {
            operation();
            return default;
        }
        catch (Exception e) when (e is FileNotFoundException or DirectoryNotFoundException)
        {
            return new(SystemErrors.NoSuchFile, ErrorCategory.System);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return new(SystemErrors.AccessDenied, ErrorCategory.System);
        }
        catch (UnusableKeyException)
        {
            return new(NetworkErrors.KeyMismatch, ErrorCategory.Ssl);
        }
        catch (Exception e) when (e is CryptographicException or ArgumentException)
        {
            return new(NetworkErrors.NoStartLine, ErrorCategory.Ssl);
        }
    }
}
