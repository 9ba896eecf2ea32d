"""Answers HTTP requests of tools to the running game, if the setting "debug.server" is set:

    curl --data "where is balloon 1" http://127.0.0.1:8080/

A script adds an answer with add_answer("how many", function). The function gets the rest of the question and returns a string.
"""

from Engine import SceneObject
from VoskProject import VAzavizManager

answers = {}  # the starts of questions and the functions that answer them


def add_answer(question, function):
    answers[question] = function


def Query(query):
    """Answers a question. The client calls this function and sends the string that is passed to SetGMResultStr as the
    response."""
    from urllib.parse import unquote_plus  # Import it here because it loads slowly and is rarely needed.

    VAzavizManager.get_Instance().SetGMResultStr(find_answer(" ".join(unquote_plus(query).split())))


def find_answer(query):
    for question in sorted(answers, key=len, reverse=True):
        if (query + " ").startswith(question + " "):
            return answers[question](query[len(question) + 1 :])
    return "Unknown question. Known questions start with: " + ", ".join(sorted(answers))


def find_position(name):
    target = SceneObject.Find(name)
    if not target:
        return "There is no object named {}.".format(name)
    position = target.transform.position
    return "{:.2f} {:.2f} {:.2f}".format(position.x, position.y, position.z)


add_answer("where is", find_position)
