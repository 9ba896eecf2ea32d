"""Connects you to a game server. To try it, start one first: dotnet run --project tests/GameServer

Players must log in before they can connect or see the zones. player.py logs in when the sample starts. Your own script calls
Account.get_Service().LoginWithUI() and continues when that service raises LoginEvent with a result without an Error.
"""

from QSDK import Account, Role
from vosk_brindle_mesh_client import BrindleMeshClient

from sample.telling import show_message

ENTRY = {"group": "services", "en": "Enter a game server", "zh": "进入游戏服务器"}

clients = []  # the current client, connected or connecting


class Handler:
    """Handles server events. The client reconnects automatically when the connection breaks. If the server closes it or the
    connection fails, the player must connect again."""

    def OnConnectSuccess(self, user):
        show_message(f"Connected to the server as player {user}.")

    def OnConnectFailed(self, code, text):
        show_message("Cannot connect to the server. " + text)

    def OnQueueNotify(self, position, value):
        show_message(f"The server is full. Your position in the queue: {position}" if position else "It is your turn.")

    def OnDisconnect(self):
        show_message("Connection lost. Reconnecting...")

    def OnReconnectSuccess(self, user):
        show_message("Connected again.")

    def OnReconnectFailed(self, code, text):
        show_message("Cannot reconnect to the server. " + text)

    def OnCloseByServer(self, reason):
        show_message("The server closed the connection.")


def show():
    Role.get_Service().FetchZonesList("1.0", connect)


def leave():
    while clients:
        clients.pop().Stop()


def tick(frame, now):
    for client in clients:
        client.Update()


def connect(result, zones):
    """Connects to the first server of the first zone."""
    if result.Error or not zones:
        show_message("No servers are available. " + result.Message)
        return
    host, port = zones[0].Servers[0].ServerEntry.rsplit(":", 1)
    player = Account.get_Service().GetLoginRecord()
    client = BrindleMeshClient()
    client.SetHandler(Handler())
    client.LoginWithAccessToken("", player.OpenID, player.Token, host, int(port), 0, {"connect_timeout_sec": 5})
    clients.append(client)
