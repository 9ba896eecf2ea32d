using Interpreter.Binding;

namespace Modules.Dido.Http;

[PyType("dido.https.Client", Doc = "An HTTPS client that keeps its connection open for further requests.")]
public sealed partial class HttpsClient : Client
{
    readonly TlsContext context;
    readonly PyObject? contextReference;

    /// <param name="context">The TLS settings. Without them, the server needs a certificate that the system trusts.</param>
    [Py]
    public HttpsClient(IOContext ioc, TlsContext? context = null)
        : base(ioc)
    {
        this.context = context ?? new(TlsMethod.tls_client);
        contextReference = ScriptReference.Create(this.context);
    }

    private protected override bool IsEncrypted => true;

    private protected override int DefaultPort => 443;

    private protected override Conn CreateConn() => new SslConn(Loop, context, isServer: false);
}
