using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.Dido.Http;

[PyType("dido.https.Server", Doc = "An HTTPS server.")]
public sealed partial class HttpsServer : Server
{
    static readonly Duration oneSecond = new(1, Unit.Seconds);

    readonly TlsContext context;
    readonly PyObject? contextReference;

    [Py]
    public HttpsServer(IOContext ioc, TlsContext context)
        : base(ioc)
    {
        this.context = context;
        contextReference = ScriptReference.Create(context);
    }

    private protected override Dido.Server CreateListener() =>
        new SslServer(Loop, context) { HandshakeTimeout = () => SessionTimeout > oneSecond ? SessionTimeout : oneSecond };
}
