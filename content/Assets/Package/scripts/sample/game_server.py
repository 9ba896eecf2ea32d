"""Connects you to a game server. To try it, start one first: dotnet run --project tests/GameServer

Nobody can do that, or see the zones, before he has logged in. Here player.py does it at the start. A script of your own calls
Account.get_Service().LoginWithUI(), and goes on when the event LoginEvent of that service brings a result without an Error.
"""

from QSDK import Account, Role
from vosk_brindle_mesh_client import BrindleMeshClient

from sample.telling import tell

ENTRY = {"group": "services", "en": "Enter a game server", "zh": "进入游戏服务器"}

clients = []  # the one that is connected, or tries to be


class Handler:
    """Hears from the server. After a cut the client tries by itself to come back; after an end or a failure one has to enter anew."""

    def OnConnectSuccess(self, user):
        tell(f"The server has let player {user} in.")

    def OnConnectFailed(self, code, text):
        tell("No server answers. " + text)

    def OnQueueNotify(self, position, value):
        tell(f"The server is full. You are number {position} in the queue." if position else "It is your turn.")

    def OnDisconnect(self):
        tell("The connection is cut. Trying to come back ...")

    def OnReconnectSuccess(self, user):
        tell("The connection is back.")

    def OnReconnectFailed(self, code, text):
        tell("The connection does not come back. " + text)

    def OnCloseByServer(self, reason):
        tell("The server has ended the connection.")


def show():
    Role.get_Service().FetchZonesList("1.0", enter)


def leave():
    while clients:
        clients.pop().Stop()


def tick(frame, now):
    for client in clients:
        client.Update()


def enter(result, zones):
    """Chooses the first server of the first zone."""
    if result.Error or not zones:
        tell("There are no servers. " + result.Message)
        return
    host, port = zones[0].Servers[0].ServerEntry.rsplit(":", 1)
    player = Account.get_Service().GetLoginRecord()
    client = BrindleMeshClient()
    client.SetHandler(Handler())
    client.LoginWithAccessToken("", player.OpenID, player.Token, host, int(port), 0, {"connect_timeout_sec": 5})
    clients.append(client)
