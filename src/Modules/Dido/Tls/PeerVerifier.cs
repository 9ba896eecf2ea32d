using System.Net.Security;
using System.Runtime.ExceptionServices;
using System.Security.Cryptography.X509Certificates;
using Interpreter.Binding;

namespace Modules.Dido;

/// <summary>
/// Verifies the certificate of a connection's peer. The settings of the connection take precedence over those of its context.
/// </summary>
sealed class PeerVerifier(TlsContext context, bool isServer) : IPyReferences
{
    PyFunction<bool>? connectionCallback;

    public VerifyMode? Mode { get; set; }

    public int? Depth { get; set; }

    /// <summary>Gets whether the peer's certificate was rejected.</summary>
    public bool IsRejected { get; private set; }

    /// <summary>Gets the exception that a callback raised. It is rethrown after the handshake.</summary>
    public ExceptionDispatchInfo? CallbackError { get; private set; }

    public VerifyMode EffectiveMode => Mode ?? context.VerifyMode ?? (isServer ? VerifyMode.None : VerifyMode.Peer);

    /// <summary>Sets a callback for this connection only. The caller must later release the callback by setting null.</summary>
    public void SetCallback(PyFunction<bool>? callback) => PyObject.Replace(ref connectionCallback, callback);

    public void Visit(PyVisitor visitor) => visitor.Visit(connectionCallback);

    public bool Accepts(X509Certificate? certificate, X509Chain? chain, SslPolicyErrors errors)
    {
        if (EffectiveMode == VerifyMode.None)
            return true;
        try
        {
            IsRejected = !Verify(certificate, chain, errors);
        }
        catch (Exception e)
        {
            CallbackError = ExceptionDispatchInfo.Capture(e);
            IsRejected = true;
        }
        return !IsRejected;
    }

    bool Verify(X509Certificate? certificate, X509Chain? chain, SslPolicyErrors errors)
    {
        if (certificate is null || chain is not { ChainElements.Count: > 0 })
            return certificate is null && isServer && (EffectiveMode & VerifyMode.FailIfNoPeerCertificate) == 0;
        int lastDepth = chain.ChainElements.Count - 1;
        // The limit counts the certificates between the peer's certificate and the trusted one.
        bool isTooDeep = (Depth ?? context.VerifyDepth) is { } limit && lastDepth - 1 > limit;
        if ((connectionCallback ?? context.VerifyCallback) is not { } callback)
            return errors == SslPolicyErrors.None && !isTooDeep;
        bool hasError = false;
        for (int depth = lastDepth; depth >= 0; depth--)
        {
            X509ChainElement element = chain.ChainElements[depth];
            string error = string.Join("; ", element.ChainElementStatus.Select(status => status.StatusInformation));
            if (depth == lastDepth && isTooDeep)
                error = "certificate chain too long";
            if (depth == 0 && (errors & SslPolicyErrors.RemoteCertificateNameMismatch) != 0)
                error = "hostname mismatch";
            hasError |= error != "";
            if (depth == 0 && errors != SslPolicyErrors.None && !hasError)
                error = "unable to verify the certificate";
            if (!callback.Call(error == "", new VerifyContext(element.Certificate, depth, error)))
                return false;
        }
        return true;
    }
}
