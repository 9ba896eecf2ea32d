"""Runs commands that developers send from a remote console, if the setting "debug.deskCommands" allows it."""

import traceback
from contextlib import redirect_stdout
from io import StringIO

variables = {}  # the global variables of the commands, kept for later commands


def ParseAndRun(command):
    """Runs a Python command and returns its output and its value, or the traceback of an exception."""
    printed = StringIO()
    with redirect_stdout(printed):
        try:
            try:
                program = compile(command, "<command>", "eval")
            except SyntaxError:
                exec(compile(command, "<command>", "exec"), variables)
            else:
                value = eval(program, variables)
                if value is not None:
                    print(repr(value))
        except Exception:
            print(traceback.format_exc())
    return printed.getvalue()
