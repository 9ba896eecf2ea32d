/*
 * Provides the TLS variants of the HTTP client and server. Each only stores its loop and TLS
 * context and overrides the factory method with which the base class obtains its connection or
 * listener.
 */
using Interpreter.Binding;

namespace Modules.Dido.Http;

[PyType("dido.https.Client", Doc = "A keep-alive HTTP client over TLS.")]
public sealed partial class HttpsClient : Client
{
    readonly _IOContext loop;
    readonly TlsContext context;
    readonly PyObject? contextHold;

    /// <param name="context">Without one, the server needs a certificate that the system trusts.</param>
    [Py]
    public HttpsClient(IOContext ioc, TlsContext? context = null)
        : base(ioc)
    {
        (loop, this.context) = (ioc, context ?? new(TlsMethod.tls_client));
        contextHold = ScriptHold.On(this.context);
    }

    /// <summary>
    /// The standard port for HTTPS.
    /// </summary>
    private protected override int DefaultPort => 443;

    private protected override Conn CreateConn() => new SslConn(loop, context, isServer: false);
}

[PyType("dido.https.Server", Doc = "An HTTP server over TLS.")]
public sealed partial class HttpsServer : Server
{
    readonly _IOContext loop;
    readonly TlsContext context;
    readonly PyObject? contextHold;

    [Py]
    public HttpsServer(IOContext ioc, TlsContext context)
        : base(ioc)
    {
        (loop, this.context) = (ioc, context);
        contextHold = ScriptHold.On(context);
    }

    /// <summary>
    /// Called when the server opens without a listener, so opening again after a close builds a new
    /// one from the same context.
    /// </summary>
    private protected override Dido.Server CreateListener() => new SslServer(loop, context);
}
