"""Answers tools that ask the running game over HTTP. The setting "debug.server" says whether they can:

    curl --data "where is balloon 1" http://127.0.0.1:8080/

A script answers a question of its own by answer("how many", function): the function gets the rest of the question, and returns a text.
"""

from Engine import SceneObject
from VoskProject import VAzavizManager

answers = {}  # functions, by the beginnings of the questions


def answer(question, function):
    answers[question] = function


def Query(query):
    """The client calls this with what was asked, and sends back what is left here as the result."""
    from urllib.parse import unquote_plus  # takes a moment, and is seldom needed

    VAzavizManager.get_Instance().SetGMResultStr(find_answer(" ".join(unquote_plus(query).split())))


def find_answer(query):
    for question in sorted(answers, key=len, reverse=True):
        if (query + " ").startswith(question + " "):
            return answers[question](query[len(question) + 1 :])
    return "Nobody knows. One can ask: " + ", ".join(sorted(answers))


def where(name):
    thing = SceneObject.Find(name)
    if not thing:
        return "There is no {}.".format(name)
    place = thing.transform.position
    return "{:.2f} {:.2f} {:.2f}".format(place.x, place.y, place.z)


answer("where is", where)
