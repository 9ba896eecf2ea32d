"""A click on the notice board opens the page of its first notice. Which notices there are stands in content/bulletins.json."""

from Engine import TouchPhase
from QSDK import Bulletin, BulletinConfig, Webview, WebviewParameter
from VoskEngine import InputManager

from sample.picking import LEFT, path

READING = 2  # a number of our own to listen under
BOARD = 1  # the scene for which the notices are written


def begin():
    InputManager.AddMouseListener(READING, LEFT, read)


def read(listener, button, elements, pointer, point, target, phase):
    if phase == TouchPhase.Began and not elements and target and "Notice Board" in path(target):
        Bulletin.get_Service().FetchBulletins(BulletinConfig(BOARD), show)


def show(result, bulletins):
    if result.Error or not bulletins.BulletinItems:
        print("There is nothing more to read.", result.Message)
        return
    notice = bulletins.BulletinItems[0]
    page = WebviewParameter(notice.Title, notice.TargetURL)
    Webview.get_Service().Open(page, opened, lambda: print("Back at the notice board."))


def opened(result):
    print("The page cannot be shown: " + result.Message if result.Error else "The page is in your browser.")
