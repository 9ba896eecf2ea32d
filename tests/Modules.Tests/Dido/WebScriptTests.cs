/*
 * Runs Python scripts that use the HTTP, HTTPS and TLS modules. Each test puts Setup in front of
 * its script and hands the text to Python.RunScript, or to Python.AssertRaises if an error is
 * expected; the checks are assert statements inside the scripts. Client and server of a script
 * share the loop ioc, so their handlers run only while until waits for a condition. Tests that
 * need certificates insert the directory of the fixture into the script: double braces are filled
 * in by C#, while single ones belong to Python.
 */
using Tests.Scripts;

namespace Modules.Tests.Dido;

/// <summary>Tests HTTP and HTTPS with scripts.</summary>
public class WebScriptTests(TestCertificates certificates) : IClassFixture<TestCertificates>
{
    /// <summary>
    /// The script of a test is appended directly to this text. The empty line at the end supplies
    /// the line break after the last import; without it, the first statement of the script would
    /// join that import and be a syntax error. The names imported here are available to all scripts
    /// of the class.
    /// </summary>
    const string Setup =
        LoopDriver.Script
        + """
            import dido, gc, weakref
            from dido import asio, http, https
            from dido.http import Field, Status, Verb, Request, RequestHeader, Response, ResponseHeader
            from dido.asio.ssl import Context, verify_none

            """;

    /// <summary>
    /// The cases show how messages are written. Content-Length follows the body, so a value of 99
    /// set by the script becomes 0 for an empty body, but it is omitted if Transfer-Encoding is
    /// set. Field names ignore case, and a second value replaces the first: "host" and then
    /// Field.Host leave only b'b'. A missing field reads as empty bytes. In a target, a space
    /// becomes %20 and "ü" becomes its UTF-8 bytes %C3%BC. With an error code as argument,
    /// load_verify_file stores the failure there and does not raise it.
    /// </summary>
    [Theory]
    [InlineData(
        "r = Request(); r.header.method = Verb.Get; r.header.target = '/a'; assert r.dumps() == b'GET /a HTTP/1.1\\r\\nContent-Length: 0\\r\\n\\r\\n'"
    )]
    [InlineData(
        "r = Response(Status.NotFound); r.body.append('x'); r.header.version = (1, 0); assert r.dumps() == b'HTTP/1.0 404 Not Found\\r\\nContent-Length: 1\\r\\n\\r\\nx'"
    )]
    [InlineData(
        "h = ResponseHeader(); h.set_field('X-Custom', b'1'); h.set_field('host', 'a'); h.set_field(Field.Host, 'b'); assert h.get_field('x-custom') == b'1' and h.get_field(Field.Host) == b'b' and h.get_field('Via') == b''"
    )]
    [InlineData(
        "r = Response(); r.header.set_field(Field.TransferEncoding, 'chunked'); r.body.set('0\\r\\n\\r\\n'); assert b'Content-Length' not in r.dumps()"
    )]
    [InlineData(
        "r = Request(RequestHeader(Verb.Msearch, '*')); r.header.set_field('Content-Length', '99'); assert r.dumps() == b'M-SEARCH * HTTP/1.1\\r\\nContent-Length: 0\\r\\n\\r\\n'"
    )]
    [InlineData("assert Request(RequestHeader(Verb.Get, '/a b?c=ü')).dumps().startswith(b'GET /a%20b?c=%C3%BC HTTP/1.1\\r\\n')")]
    [InlineData(
        "assert [int(x) for x in (Field.Connection, Field.ContentLength, Field.Host, Field.Server, Field.TransferEncoding, Field.UserAgent, Field.Xref)] == [59, 70, 144, 290, 315, 325, 356]"
    )]
    [InlineData(
        "assert http.make_error_code(http.ProtoError.InvalidMethod).message() == 'HPE_INVALID_METHOD' and str(http.make_error_code(http.ClientError.Timeout)) == 'HttpError:1000:Timeout.'"
    )]
    [InlineData("assert http.Client.Status is asio.tcp.Conn.Status and https.Client.Status is asio.ssl.Conn.Status")]
    [InlineData(
        "assert Context(Context.tls_client) and Context.Method.tls_client is Context.tls_client and Context.no_tlsv1_1 == 0x10000000"
    )]
    [InlineData(
        "c = Context(Context.tls); ec = dido.ErrorCode(); c.load_verify_file('/no/such', ec); assert ec.value() == 2; c.set_verify_depth(3, ec); assert not ec"
    )]
    // The Host header contains the address in the form of a URL. Some computers have no IPv6.
    [InlineData(
        """
            hosts, s, c = [], http.Server(ioc), http.Client(ioc)
            s.set_request_handler(lambda request, respond: hosts.append(request.header.get_field('Host')))
            if not s.open('::1', 0):
                port = s.local_endpoint()['port']
                c.connect('::1', port, None)
                c.request(Request(), lambda ec, response: None, 60000)
                until(lambda: hosts)
                assert hosts == [b'[::1]:%d' % port]
                s.close()
            """
    )]
    public void ScriptUsesHttpLibrary(string script) => Python.RunScript(Setup + script);

    /// <summary>
    /// Values that would change the structure of a message must be refused when they are set.
    /// Written unchecked, the value 'a\r\nY: b' would add a second header Y, the target with line
    /// breaks would start a second request, and a colon in a name would move the border between
    /// name and value. The last two cases cover TLS settings: called without an error code, a
    /// missing file and an unreadable key raise exceptions. Only the first case also states the
    /// message, the others just the type.
    /// </summary>
    [Theory]
    [InlineData(
        "Request().header.set_field('X', 'a\\r\\nY: b')",
        "ValueError: An HTTP header must not contain line breaks or NUL."
    )]
    [InlineData("Request().header.set_field('X\\n', 'a')", "ValueError")]
    [InlineData("Request().header.target = '/ HTTP/1.1\\r\\n\\r\\nGET /'", "ValueError")]
    [InlineData("Response().header.reason = 'a\\0'", "ValueError")]
    [InlineData("Request().header.set_field('X: 1', 'a')", "ValueError")]
    [InlineData("Context(Context.tls).load_verify_file('/no/such')", "FileNotFoundError")]
    [InlineData("Context(Context.tls).use_private_key(b'nonsense', Context.pem)", "RuntimeError")]
    public void InvalidValueRaisesError(string script, string error) => Python.AssertRaises(error, Setup + script);

    /// <summary>
    /// The server answers /now at once but keeps the response to /later in a list. As both requests
    /// use one connection, the client must get nothing until the script releases the first
    /// response, and then both in the order of the requests. Next, a handler deletes the last
    /// reference to its client, and the weak reference shows that the object really goes away. The
    /// functions get and post open their own connections, so their results are sorted before the
    /// comparison. For HTTPS, extra passes the client context to them; for HTTP it is empty.
    /// </summary>
    [Theory]
    [InlineData("http.Server(ioc)", "http.Client(ioc)", "http")]
    [InlineData("https.Server(ioc, server_context)", "https.Client(ioc, client_context)", "https")]
    public void ClientAndServerExchangeMessages(string server, string client, string scheme) =>
        Python.RunScript(
            Setup
                + $$"""
                folder = r'{{certificates.DirectoryPath}}/'
                server_context = Context(Context.tls_server)
                server_context.use_certificate_chain_file(folder + 'good.pem')
                server_context.use_private_key(open(folder + 'good.key', 'rb').read(), Context.pem)
                client_context = Context(Context.tls_client)
                client_context.add_certificate_authority(open(folder + 'ca.pem', 'rb').read())

                late = []
                def on_request(request, respond):
                    response = Response(Status.Created)
                    response.body.set(request.header.target + ' ' + bytes(request.body).decode())
                    if request.header.target == '/later':
                        late.append(lambda: respond(response))
                    else:
                        assert respond(response) == http.make_error_code(http.ServerError.OK)
                server = {{server}}
                server.set_request_handler(on_request)
                assert not server.open('127.0.0.1', 0)
                port = server.local_endpoint()['port']

                got = []
                def on_response(ec, response):
                    got.append((str(ec), int(response.header.result), bytes(response.body)))
                client = {{client}}
                client.connect('{{scheme}}://localhost:%d' % port, None)
                request = Request(RequestHeader(Verb.Post, '/later'))
                request.body.append('one')
                client.request(request, on_response, 60000)
                client.request(Request(RequestHeader(Verb.Get, '/now')), on_response, 60000)
                until(lambda: late and server.get_session_stat())
                assert got == [] and client.unresponded() == 2
                late.pop()()
                until(lambda: len(got) == 2)
                assert got == [('system:0:ok', 201, b'/later one'), ('system:0:ok', 201, b'/now ')]

                # A handler may release the client that calls it.
                def on_last(ec, response):
                    global client
                    del client
                ended = weakref.ref(client)
                client.request(Request(), on_last, 60000)
                until(lambda: ended() is None and server.get_session_count() == 0)

                got.clear()
                extra = [client_context] if '{{scheme}}' == 'https' else []
                {{scheme}}.get(ioc, '{{scheme}}://localhost:%d/a?b#c' % port, {'X-A': 'b'}, on_response, 60000, *extra)
                {{scheme}}.post(ioc, {'addr': '127.0.0.1', 'port': port}, '/c', b'd', on_response, 60000, *extra)
                until(lambda: len(got) == 2)
                assert sorted(got) == [('system:0:ok', 201, b'/a?b '), ('system:0:ok', 201, b'/c d')]
                server.close()

                # The server accepts connections on all addresses, and the URL has no scheme.
                assert not server.open('0.0.0.0', 0)
                {{scheme}}.get(ioc, 'localhost:%d/e' % server.local_endpoint()['port'], on_response, 60000, *extra)
                until(lambda: len(got) == 3)
                assert got[2] == ('system:0:ok', 201, b'/e ')
                server.close()
                """
        );

    /// <summary>Tests keys that current and earlier versions of OpenSSL have encrypted.</summary>
    [Theory]
    [InlineData("rsa -aes256 -traditional")]
    [InlineData("rsa -des3 -traditional")]
    [InlineData("pkcs8 -topk8")]
    public void PasswordCallbackDecryptsKey(string format) =>
        Python.RunScript(
            Setup
                + $$"""
                import subprocess
                key = r'{{certificates.DirectoryPath}}/good.key'
                encrypted = subprocess.check_output('openssl {{format}} -passout pass:word -in'.split() + [key])
                assert b'ENCRYPTED' in encrypted
                context = Context(Context.tls_server)
                context.set_password_callback(lambda: 'word')
                context.use_private_key(encrypted, Context.pem)
                context.set_password_callback(lambda: 'other')
                ec = dido.ErrorCode()
                context.use_private_key(encrypted, Context.pem, ec)
                assert ec.category().name() == 'asio.ssl'
                """
        );

    /// <summary>
    /// The callback has the last word on each certificate. The chain is checked from the authority
    /// at depth 1 down to the server at depth 0, where the name other.example does not match.
    /// Returning True accepts it anyway, while returning the preliminary verdict makes the connect
    /// fail. A callback set on the context must work even if only the connection still references
    /// that context. An exception in the callback leaves through the call that runs the loop, and
    /// the connect handler is still called afterwards, which the last until waits for.
    /// </summary>
    [Fact]
    public void VerifyCallbackDecidesAboutCertificate() =>
        Python.RunScript(
            Setup
                + $$"""
                folder = r'{{certificates.DirectoryPath}}/'
                context = Context(Context.tls_server)
                context.use_certificate_chain_file(folder + 'other.pem')
                context.use_private_key_file(folder + 'other.key', Context.pem)
                server = asio.ssl.Server(ioc, context)
                server.open({'addr': '127.0.0.1', 'port': 0}, lambda ec, conn: None)
                asked, ended = [], []
                def connect(verdict):
                    conn = asio.ssl.Conn(ioc, context)
                    context.load_verify_file(folder + 'ca.pem')
                    conn.set_verify_callback(verdict)
                    conn.connect(server.local_endpoint(), lambda ec: ended.append(str(ec)))
                    until(lambda: ended)
                    return ended.pop()
                def look(preverified, check):
                    asked.append((preverified, check.depth, check.subject, check.error))
                    return True
                assert connect(look) == 'system:0:ok'
                assert asked == [(True, 1, 'CN=Test authority', ''), (False, 0, 'CN=other.example', 'hostname mismatch')]
                assert connect(lambda ok, check: ok).startswith('asio.ssl:')

                # The connection is the only object that references the context.
                def careful():
                    context = Context(Context.tls_client)
                    context.set_verify_callback(lambda ok, check: check.depth == 0)
                    return context
                conn = asio.ssl.Conn(ioc, careful())
                conn.connect(server.local_endpoint(), lambda ec: ended.append(str(ec)))
                until(lambda: ended)
                assert ended.pop() == 'system:0:ok'
                try:
                    connect(lambda ok, check: {}['x'])
                    assert False
                except KeyError:
                    until(lambda: ended)
                """
        );
}
