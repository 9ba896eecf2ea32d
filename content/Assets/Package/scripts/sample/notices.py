"""Click on the notice board: its first notice opens in your browser.

Which notices there are stands in content/bulletins.json.
"""

from QSDK import Bulletin, BulletinConfig, Webview, WebviewParameter

from sample.picking import path, takers
from sample.telling import tell

ENTRY = {"group": "services", "en": "The notice board: a web page", "zh": "告示牌与网页", "place": (-11.2, 2, -33.7), "turn": (2, 66)}

BOARD = 1  # the scene for which the notices are written


def begin():
    takers.append(read)


def read(target, point):
    """Whatever is clicked, this hears of it."""
    is_board = "Notice Board" in path(target)
    if is_board:
        Bulletin.get_Service().FetchBulletins(BulletinConfig(BOARD), open_page)
    return is_board


def open_page(result, bulletins):
    if result.Error or not bulletins.BulletinItems:
        tell("The notices are not available. " + result.Message)
        return
    notice = bulletins.BulletinItems[0]
    page = WebviewParameter(notice.Title, notice.TargetURL)
    Webview.get_Service().Open(page, opened, lambda: tell("Back at the notice board."))


def opened(result):
    tell("The page cannot be shown: " + result.Message if result.Error else "The page is in your browser.")
