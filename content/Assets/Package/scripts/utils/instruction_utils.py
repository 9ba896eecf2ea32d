"""Runs commands that developers send from afar. The setting "debug.deskCommands" says whether they can."""

import traceback
from contextlib import redirect_stdout
from io import StringIO

names = {}  # what commands have made; the next ones can use it


def ParseAndRun(command):
    """Runs Python, and returns what it prints and its value, or where it failed."""
    printed = StringIO()
    with redirect_stdout(printed):
        try:
            try:
                program = compile(command, "<command>", "eval")
            except SyntaxError:
                exec(compile(command, "<command>", "exec"), names)
            else:
                value = eval(program, names)
                if value is not None:
                    print(repr(value))
        except Exception:
            print(traceback.format_exc())
    return printed.getvalue()
