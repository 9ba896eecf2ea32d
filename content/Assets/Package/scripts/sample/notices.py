"""Click the notice board to open its first notice in your browser.

The notices are in content/bulletins.json.
"""

from QSDK import Bulletin, BulletinConfig, Webview, WebviewParameter

from sample.picking import click_handlers, get_path
from sample.telling import show_message

ENTRY = {"group": "services", "en": "Read the notice board", "zh": "告示牌与网页", "position": (-11.2, 2, -33.7), "rotation": (2, 66)}

BOARD_SCENE = 1  # the ID of the scene whose notices are requested


def begin():
    click_handlers.append(on_click)


def on_click(target, point):
    """Handles a click on any object, and returns whether it was the notice board."""
    is_board = "Notice Board" in get_path(target)
    if is_board:
        Bulletin.get_Service().FetchBulletins(BulletinConfig(BOARD_SCENE), open_page)
    return is_board


def open_page(result, bulletins):
    if result.Error or not bulletins.BulletinItems:
        show_message("The notices cannot be loaded. " + result.Message)
        return
    notice = bulletins.BulletinItems[0]
    page = WebviewParameter(notice.Title, notice.TargetURL)
    Webview.get_Service().Open(page, on_opened, lambda: show_message("You are back at the notice board."))


def on_opened(result):
    show_message("The page cannot be opened: " + result.Message if result.Error else "The page is open in your browser.")
