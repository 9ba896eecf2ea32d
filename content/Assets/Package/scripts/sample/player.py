"""Tells your name and number. Without an account you are a guest, and the same one each time."""

import ui_api
from QSDK import Account

from sample.telling import tell

ENTRY = {"group": "services", "en": "Who plays?", "zh": "玩家是谁"}

account = Account.get_Service()


def begin():
    account.LoginEvent += greet
    account.LoginWithUI()


def show():
    player = account.GetLoginRecord()
    tell(f"You are {player.nickName}, number {player.UserID}.")


def greet(result, player):
    account.LoginEvent -= greet
    if player:
        tell(ui_api.text("welcome").format(player.nickName))
    else:
        tell("You could not be logged in: " + result.Message)
