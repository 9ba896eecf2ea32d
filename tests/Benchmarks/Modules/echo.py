"""An echo server and its client, once with dido and once with asyncio. Both functions return the messages per second."""
import asyncio
import time

MESSAGE = b"0123456789abcdef"


class Sender:
    """Sends messages. A fixed number of them is in flight until all have been sent."""

    def __init__(self, count, in_flight):
        self.unsent = count - in_flight
        self.missing = count * len(MESSAGE)
        self.first = in_flight

    def received(self, data, send):
        before = self.missing
        self.missing -= len(data)
        # Send a new message for each one that has come back, in separate writes.
        back = -(-before // len(MESSAGE)) - -(-self.missing // len(MESSAGE))
        for _ in range(min(back, self.unsent)):
            send(MESSAGE)
        self.unsent -= min(back, self.unsent)
        return self.missing == 0


def dido_echo(count, in_flight):
    from dido import asio

    ioc = asio.IOContext()
    sender = Sender(count, in_flight)

    def on_accept(ec, conn):
        conn.set_recv_handler(lambda ec, data: ec or conn.send(data, None))

    server = asio.tcp.Server(ioc)
    server.open({"addr": "127.0.0.1", "port": 0}, on_accept)
    client = asio.tcp.Conn(ioc)

    def send(data):
        client.send(data, None)

    def on_recv(ec, data):
        if sender.received(data, send):
            ioc.stop()

    client.set_recv_handler(on_recv)
    start = time.perf_counter()
    client.connect(server.local_endpoint(), None)
    for _ in range(in_flight):
        send(MESSAGE)
    ioc.run()
    seconds = time.perf_counter() - start
    client.close()
    server.close()
    return count / seconds


def asyncio_echo(count, in_flight):
    async def run():
        loop = asyncio.get_running_loop()
        sender = Sender(count, in_flight)
        done = loop.create_future()

        class Server(asyncio.Protocol):
            def connection_made(self, transport):
                self.transport = transport

            def data_received(self, data):
                self.transport.write(data)

        class Client(asyncio.Protocol):
            def connection_made(self, transport):
                self.transport = transport

            def data_received(self, data):
                if sender.received(data, self.transport.write):
                    done.set_result(None)

        server = await loop.create_server(Server, "127.0.0.1", 0)
        start = time.perf_counter()
        transport, _ = await loop.create_connection(Client, *server.sockets[0].getsockname())
        for _ in range(in_flight):
            transport.write(MESSAGE)
        await done
        seconds = time.perf_counter() - start
        transport.close()
        server.close()
        return count / seconds

    return asyncio.run(run())
