"""Shows your name and your player number. Without an account you are always the same guest."""

import ui_api
from QSDK import Account

from sample.telling import show_message

ENTRY = {"group": "services", "en": "Who am I?", "zh": "我是谁"}

account = Account.get_Service()


def begin():
    account.LoginEvent += greet
    account.LoginWithUI()


def show():
    player = account.GetLoginRecord()
    show_message(f"You are {player.nickName}, number {player.UserID}.")


def greet(result, player):
    account.LoginEvent -= greet
    if player:
        show_message(ui_api.text("welcome").format(player.nickName))
    else:
        show_message("Login failed: " + result.Message)
