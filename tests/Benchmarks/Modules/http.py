"""HTTP requests over one connection, once with dido and once with asyncio. Both functions return the requests per second."""
import asyncio
import time


def dido_http(count):
    from dido import asio, http

    ioc = asio.IOContext()
    server = http.Server(ioc)

    def on_request(request, respond):
        response = http.Response(http.Status.OK)
        response.header.set_field("Content-Type", "text/plain")
        response.body.append(request.header.target)
        respond(response)

    server.set_request_handler(on_request)
    server.open("127.0.0.1", 0)
    client = http.Client(ioc)
    left = count

    def send():
        request = http.Request()
        request.header.target = "/hello"
        client.request(request, on_response, 10_000)

    def on_response(ec, response):
        nonlocal left
        assert bytes(response.body) == b"/hello"
        left -= 1
        if left:
            send()
        else:
            ioc.stop()

    start = time.perf_counter()
    client.connect(server.local_endpoint(), None)
    send()
    ioc.run()
    seconds = time.perf_counter() - start
    client.close()
    server.close()
    return count / seconds


class Message:
    """Parses HTTP messages, as any asyncio script must that uses HTTP."""

    def __init__(self):
        self.data = b""

    def feed(self, data):
        self.data += data
        end = self.data.find(b"\r\n\r\n")
        if end < 0:
            return None
        first, *lines = self.data[:end].decode("latin1").split("\r\n")
        fields = {name.lower(): value.strip() for name, value in (line.split(":", 1) for line in lines)}
        size = end + 4 + int(fields.get("content-length", 0))
        if len(self.data) < size:
            return None
        body, self.data = self.data[end + 4 : size], self.data[size:]
        return first, fields, body


def asyncio_http(count):
    async def run():
        loop = asyncio.get_running_loop()
        done = loop.create_future()
        left = count

        class Server(asyncio.Protocol):
            def connection_made(self, transport):
                self.transport, self.message = transport, Message()

            def data_received(self, data):
                if request := self.message.feed(data):
                    body = request[0].split(" ")[1].encode()
                    head = f"HTTP/1.1 200 OK\r\nContent-Type: text/plain\r\nServer: asyncio\r\nContent-Length: {len(body)}\r\n\r\n"
                    self.transport.write(head.encode("latin1") + body)

        class Client(asyncio.Protocol):
            def connection_made(self, transport):
                self.transport, self.message = transport, Message()
                self.send()

            def send(self):
                self.transport.write(b"GET /hello HTTP/1.1\r\nHost: 127.0.0.1\r\nUser-Agent: asyncio\r\nContent-Length: 0\r\n\r\n")

            def data_received(self, data):
                nonlocal left
                if response := self.message.feed(data):
                    assert response[2] == b"/hello"
                    left -= 1
                    if left:
                        self.send()
                    else:
                        done.set_result(None)

        server = await loop.create_server(Server, "127.0.0.1", 0)
        start = time.perf_counter()
        transport, _ = await loop.create_connection(Client, *server.sockets[0].getsockname())
        await done
        seconds = time.perf_counter() - start
        transport.close()
        server.close()
        return count / seconds

    return asyncio.run(run())
