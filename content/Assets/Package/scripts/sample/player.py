"""The village greets the player by his name. Whoever plays here without an account is a guest, and the same one each time."""

from QSDK import Account

account = Account.get_Service()
welcome = "Welcome back" if account.CanAutoLogin() else "Welcome to the village"


def begin():
    account.LoginEvent += greet
    account.LoginWithUI()


def greet(result, player):
    account.LoginEvent -= greet
    if player:
        print(f"{welcome}, {player.nickName}.")
    else:
        print("The village does not know who you are:", result.Message)
