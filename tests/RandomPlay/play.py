#!/usr/bin/env python3
"""Plays the sample at random with real keys and a real pointer, on a screen of its own, and tells what went wrong.

    tests/RandomPlay/play.py [--minutes M] [--quits N] [--seed S] [--keep FOLDER]

It presses, clicks, pulls, writes and resizes the window, cuts the network, stops the client for moments, pauses it by taking the focus
away, and ends it N times at random moments: by its window, by a signal, by a hard kill. Now and then a second client runs beside it, which
clears what both have downloaded (second.py). When the time is up, it closes the window. It needs the packages xvfb and libxtst6,
the built client (./play) and the built tests/GameServer. What it did, what the client said and how its frames, memory and files went is
kept in FOLDER; a summary is printed.
"""

import argparse
import json
import os
import random
import re
import signal
import socket
import subprocess
import tempfile
import time
from ctypes import CDLL, CFUNCTYPE, POINTER, Structure, byref, c_char_p, c_int, c_long, c_uint, c_ulong, c_void_p
from pathlib import Path

HERE = Path(__file__).resolve().parent
CLIENT = HERE.parent.parent / "src/Client/bin/Release/net10.0/Client"
GAME_SERVER = HERE.parent / "GameServer/bin/Release/net10.0/GameServer"
WIDTH, HEIGHT = 640, 400  # small, as the processor draws
KEYS = ["n", "r", "t", "p", "m", "c", "h", "f", "l", "F3", "F4", "F5", "Escape", "Return", "Tab", "space", "BackSpace"]
HELD = ["w", "a", "s", "d", "q", "e", "Left", "Right"]
# Said by the system on purpose, or by machines without the thing that they miss. The game server refuses with 8 whom it has forgotten.
EXPECTED = re.compile(r"notification|sound device|PulseAudio|ALSA|relay login response error: 8", re.IGNORECASE)


class Screen:
    """A virtual screen, its keys and its pointer."""

    def __init__(self):
        read, write = os.pipe()
        self.server = subprocess.Popen(
            ["Xvfb", "-displayfd", str(write), "-screen", "0", f"{2 * WIDTH}x{2 * HEIGHT}x24", "-noreset", "-nolisten", "tcp"],
            pass_fds=[write],
            stderr=subprocess.DEVNULL,
        )
        os.close(write)
        with os.fdopen(read) as numbers:
            self.name = ":" + numbers.readline().strip()
        self.x, self.test = CDLL("libX11.so.6"), CDLL("libXtst.so.6")
        for function, result, takes in (
            ("XOpenDisplay", c_void_p, [c_char_p]),
            ("XStringToKeysym", c_ulong, [c_char_p]),
            ("XKeysymToKeycode", c_int, [c_void_p, c_ulong]),
            ("XDefaultRootWindow", c_ulong, [c_void_p]),
            ("XQueryTree", c_int, [c_void_p, c_ulong, *[c_void_p] * 4]),
            ("XFetchName", c_int, [c_void_p, c_ulong, c_void_p]),
            ("XFlush", c_int, [c_void_p]),
            ("XFree", c_int, [c_void_p]),
            ("XMoveWindow", c_int, [c_void_p, c_ulong, c_int, c_int]),
            ("XResizeWindow", c_int, [c_void_p, c_ulong, c_uint, c_uint]),
            ("XSetInputFocus", c_int, [c_void_p, c_ulong, c_int, c_ulong]),
            ("XInternAtom", c_ulong, [c_void_p, c_char_p, c_int]),
            ("XSendEvent", c_int, [c_void_p, c_ulong, c_int, c_long, c_void_p]),
            ("XSetErrorHandler", c_void_p, [c_void_p]),
        ):
            getattr(self.x, function).restype, getattr(self.x, function).argtypes = result, takes
        for function, takes in (
            ("XTestFakeKeyEvent", [c_void_p, c_uint, c_int, c_ulong]),
            ("XTestFakeButtonEvent", [c_void_p, c_uint, c_int, c_ulong]),
            ("XTestFakeMotionEvent", [c_void_p, c_int, c_int, c_int, c_ulong]),
        ):
            getattr(self.test, function).argtypes = takes
        self.display = self.x.XOpenDisplay(self.name.encode())
        # A window may be gone by the time that it is asked for something.
        self.ignore = CFUNCTYPE(c_int, c_void_p, c_void_p)(lambda display, error: 0)
        self.x.XSetErrorHandler(self.ignore)

    def window(self):
        """The last one that came with a title; others are only there to try the screen."""
        root, parent, children, count = c_ulong(), c_ulong(), POINTER(c_ulong)(), c_uint()
        top = self.x.XDefaultRootWindow(self.display)
        self.x.XQueryTree(self.display, top, byref(root), byref(parent), byref(children), byref(count))
        windows = children[: count.value] if count.value else []
        if count.value:
            self.x.XFree(children)
        titled = [window for window in windows if self.has_title(window)]
        return titled[-1] if titled else None

    def has_title(self, window):
        title = c_void_p()
        found = self.x.XFetchName(self.display, window, byref(title))
        if title:
            self.x.XFree(title)
        return bool(found)

    def focus(self):
        """Keys go to the window, and the pointer's places count from its corner."""
        if window := self.window():
            self.x.XMoveWindow(self.display, window, 0, 0)
            self.x.XSetInputFocus(self.display, window, 1, 0)
            self.x.XFlush(self.display)

    def unfocus(self):
        self.x.XSetInputFocus(self.display, 0, 0, 0)
        self.x.XFlush(self.display)

    def key(self, name, down):
        code = self.x.XKeysymToKeycode(self.display, self.x.XStringToKeysym(name.encode()))
        self.test.XTestFakeKeyEvent(self.display, code, down, 0)
        self.x.XFlush(self.display)

    def move(self, x, y):
        self.test.XTestFakeMotionEvent(self.display, -1, x, y, 0)
        self.x.XFlush(self.display)

    def button(self, number, down):
        self.test.XTestFakeButtonEvent(self.display, number, down, 0)
        self.x.XFlush(self.display)

    def resize(self, width, height):
        if window := self.window():
            self.x.XResizeWindow(self.display, window, width, height)
            self.x.XFlush(self.display)

    def close_window(self):
        window = self.window()
        if not window:
            return
        protocols = self.x.XInternAtom(self.display, b"WM_PROTOCOLS", 0)
        delete = self.x.XInternAtom(self.display, b"WM_DELETE_WINDOW", 0)
        event = ClientMessage(33, 0, 1, self.display, window, protocols, 32, (c_long * 12)(delete, 0))
        self.x.XSendEvent(self.display, window, 0, 0, byref(event))
        self.x.XFlush(self.display)

    def close(self):
        self.server.terminate()


class ClientMessage(Structure):
    _fields_ = [
        ("type", c_int),
        ("serial", c_ulong),
        ("send_event", c_int),
        ("display", c_void_p),
        ("window", c_ulong),
        ("message_type", c_ulong),
        ("format", c_int),
        ("data", c_long * 12),
    ]


class Play:
    def __init__(self, seed, folder):
        self.chance = random.Random(seed)
        self.folder = folder
        self.screen = Screen()
        self.notes = open(folder / "actions.txt", "a", buffering=1)
        self.faults = []
        self.runs = 0
        self.second = None
        with socket.socket() as free:
            free.bind(("127.0.0.1", 0))
            self.port = free.getsockname()[1]
        self.start_server()
        settings = folder / "data/vosk-client/settings.json"
        settings.parent.mkdir(parents=True, exist_ok=True)
        settings.write_text(json.dumps({"window.width": WIDTH, "window.height": HEIGHT}))

    def note(self, what):
        self.notes.write(f"{time.monotonic():.3f} {what}\n")

    def start_server(self):
        port = str(self.port)
        self.server = subprocess.Popen([str(GAME_SERVER), port, port], stdout=subprocess.DEVNULL)
        self.cut_off = []

    def environment(self):
        environment = {
            **os.environ,
            "SDL_AUDIO_DRIVER": "dummy",
            "XDG_DATA_HOME": str(self.folder / "data"),
            "RANDOM_PLAY_REPORT": str(self.folder / "report.txt"),
            "RANDOM_PLAY_SEED": str(self.chance.randrange(1 << 30)),
            "RANDOM_PLAY_SERVER": str(self.port),
        }
        environment.pop("WAYLAND_DISPLAY", None)
        return environment

    def start(self):
        self.runs += 1
        self.size = WIDTH, HEIGHT
        self.output = self.folder / f"run{self.runs}.txt"
        with open(self.output, "w") as output:
            # In a session of its own: a shell that ends while the client is frozen would end it too.
            self.client = subprocess.Popen(
                [str(CLIENT), "--boot", str(HERE / "watch.py")],
                env=self.environment() | {"DISPLAY": self.screen.name, "SDL_VIDEODRIVER": "x11"},
                stdout=output,
                stderr=subprocess.STDOUT,
                start_new_session=True,
            )
        self.note(f"started run {self.runs}, process {self.client.pid}")

    def act(self):
        chance, screen = self.chance, self.screen
        action = chance.choices(
            [self.press, self.hold, self.click, self.pull, self.wheel, self.write, self.resize, self.cut, self.freeze, self.pause, self.join],
            [10, 8, 10, 4, 3, 2, 1.5, 1, 0.3, 1, 0.3],
        )[0]
        screen.focus()
        action()
        time.sleep(chance.random() * 0.6)

    def anywhere(self):
        # Every second time near the menu, where there is most to press.
        x = self.chance.randrange(self.size[0]) if self.chance.random() < 0.5 else self.size[0] - self.chance.randrange(self.size[0] * 2 // 3 + 1)
        return max(x, 0), self.chance.randrange(self.size[1])

    def press(self):
        key = self.chance.choice(KEYS)
        self.note(f"key {key}")
        self.screen.key(key, 1)
        time.sleep(0.08)
        self.screen.key(key, 0)

    def hold(self):
        key = self.chance.choice(HELD)
        seconds = self.chance.random() * 2
        self.note(f"hold {key} for {seconds:.1f} s")
        self.screen.key(key, 1)
        time.sleep(seconds)
        self.screen.key(key, 0)

    def click(self):
        x, y = self.anywhere()
        self.note(f"click {x} {y}")
        self.screen.move(x, y)
        self.screen.button(1, 1)
        time.sleep(0.08)
        self.screen.button(1, 0)

    def pull(self):
        (x, y), (to_x, to_y) = self.anywhere(), self.anywhere()
        self.note(f"pull {x} {y} to {to_x} {to_y}")
        self.screen.move(x, y)
        self.screen.button(1, 1)
        for i in range(1, 11):
            self.screen.move(x + (to_x - x) * i // 10, y + (to_y - y) * i // 10)
            time.sleep(0.03)
        self.screen.button(1, 0)

    def wheel(self):
        self.note("wheel")
        self.screen.move(*self.anywhere())
        for _ in range(self.chance.randrange(1, 6)):
            self.screen.button(self.chance.choice((4, 5)), 1)
            self.screen.button(4, 0)
            self.screen.button(5, 0)

    def write(self):
        self.note("write")
        for _ in range(self.chance.randrange(1, 12)):
            key = self.chance.choice("abcdefghijklmnopqrstuvwxyz")
            self.screen.key(key, 1)
            self.screen.key(key, 0)

    def resize(self):
        self.size = self.chance.choice(((WIDTH, HEIGHT), (320, 180), (1280, 720), (333, 777), (1, 1), (800, 450), (500, 500)))
        self.note(f"resize {self.size}")
        self.screen.resize(*self.size)
        self.size = max(self.size[0], 2), max(self.size[1], 2)

    def cut(self):
        """Nothing comes from any server until the next time; the game server may have lost its memory then."""
        self.note("network " + ("comes back" if self.cut_off else "is cut"))
        if self.cut_off:
            self.bring_back()
            if self.chance.random() < 0.5:
                self.server.kill()
                self.server.wait()
                self.start_server()
            return
        children = Path(f"/proc/{self.client.pid}/task/{self.client.pid}/children")
        self.cut_off = [self.server.pid]
        # The sample has a server of its own for what it downloads.
        for child in children.read_text().split() if children.exists() else []:
            if "http.server" in Path(f"/proc/{child}/cmdline").read_text():
                self.cut_off.append(int(child))
        for process in self.cut_off:
            send(process, signal.SIGSTOP)

    def bring_back(self):
        for process in self.cut_off:
            send(process, signal.SIGCONT)
        self.cut_off = []

    def freeze(self):
        self.note("freeze")
        self.client.send_signal(signal.SIGSTOP)
        time.sleep(self.chance.random() * 3)
        self.client.send_signal(signal.SIGCONT)

    def pause(self):
        """The client rests while its window has no keys: see watch.py."""
        self.note("pause")
        self.screen.unfocus()
        time.sleep(self.chance.random() * 4)

    def join(self):
        """A second client for a while, with the same data. One at a time; it ends by itself."""
        if self.second and self.second.poll() is None:
            return
        self.check_second()
        self.note("second client")
        with open(self.folder / "second.txt", "a") as output:
            self.second = subprocess.Popen(
                [str(CLIENT), "--offscreen", "--frames", "300", "--boot", str(HERE / "second.py")],
                env=self.environment(),
                stdout=output,
                stderr=subprocess.STDOUT,
                start_new_session=True,
            )

    def check_second(self):
        if self.second and (code := self.second.wait(120)) != 0:
            self.faults.append(f"a second client ended with {code}")

    def end(self, how):
        """By its window or by a signal it has to end within ten seconds and say so by 0."""
        self.note(f"end by {how}")
        if how == "kill":
            self.client.kill()
        elif how == "signal":
            self.client.terminate()
        else:
            while not self.screen.window() and self.client.poll() is None:
                time.sleep(0.05)
            self.screen.close_window()
        try:
            code = self.client.wait(15)
            # A process that has said nothing yet may not have come to its own handling of signals.
            unborn = how == "signal" and code == -signal.SIGTERM and not self.output.stat().st_size
            if how != "kill" and code != 0 and not unborn:
                self.faults.append(f"run {self.runs}: ended by {how} with {code}")
        except subprocess.TimeoutExpired:
            self.faults.append(f"run {self.runs}: does not end by {how}")
            self.client.kill()
            self.client.wait()

    def look(self):
        """Collects what the client complained about."""
        if (code := self.client.poll()) is not None:
            self.faults.append(f"run {self.runs}: ended by itself with {code}")
        return code is None

    def close(self):
        self.bring_back()  # a server of the sample that is stopped would stay for ever
        self.check_second()
        self.server.kill()
        self.server.wait()
        self.screen.close()


def send(process, what):
    try:
        os.kill(process, what)
    except ProcessLookupError:
        pass


def complaints(folder):
    """What the logs hold, without their times and numbers, each with how often it came."""
    found = {}
    for log in [*folder.glob("data/**/*.log"), *folder.glob("run*.txt"), folder / "second.txt"]:
        for line in log.read_text(errors="replace").splitlines() if log.exists() else []:
            if re.search(r"\b(error|warn(ing)?|critical|exception|traceback)\b", line, re.IGNORECASE) and not EXPECTED.search(line):
                shape = re.sub(r"\d+", "#", re.sub(r"^[\[\d:., \]-]+", "", line))[:200]
                found[shape] = found.get(shape, 0) + 1
    return sorted(found.items(), key=lambda item: -item[1])


def doings(folder):
    """What took long in frames, from the client's own recordings: when it began and ended, in seconds, and its name."""
    found = []
    for recording in folder.glob("data/vosk-client/frames_*.json"):
        with open(recording, errors="replace") as lines:
            for part in re.finditer(r'"name":"([^"]+)","ph":"X",.*"ts":(\d+),"dur":(\d{5,})', "".join(lines)):
                if part[1] != "Frame":
                    found.append((int(part[2]) / 1e6, (int(part[2]) + int(part[3])) / 1e6, part[1]))
    return found


def tell_hitches(lines, folder):
    """Those first in which the client itself was busy. In the others it waited: for the screen, or for a machine that does more."""
    hitches = sorted((line for line in lines if "hitch" in line), key=lambda line: -line["busy"])
    print(f"{len(hitches)} frames much longer than their neighbours, {sum(line['busy'] > 50 for line in hitches)} of them busy")
    actions = [line.split(" ", 1) for line in (folder / "actions.txt").read_text().splitlines()]
    parts = doings(folder) if hitches else []
    for hitch in hitches[:30]:
        since, until = hitch["since"], hitch["until"]
        before = [what for at, what in actions if float(at) <= until][-3:]
        did = [(min(end, until) - max(start, since), name) for start, end, name in parts if start < until and end > since]
        did = ", ".join(f"{name} {length * 1000:.0f}" for length, name in sorted(did, reverse=True) if length > 0.01)
        print(f"    {hitch['hitch']} ms ({hitch['busy']} busy: {did}) at {until:.1f}, after {', '.join(before)}")


def tell_growth(lines):
    """The lowest values of each tenth of the longest run: what is never given back shows in them."""
    runs = {}
    for line in lines:
        if "memory" in line:
            runs.setdefault(line["run"], []).append(line)
    longest = max(runs.values(), key=len, default=[])
    size = max(len(longest) // 10, 1)
    for start in range(0, len(longest), size):
        part = longest[start : start + size]
        lowest = {name: min(line[name] for line in part) for name in ("median", "memory", "files", "threads", "python", "roots")}
        print("    " + ", ".join(f"{name} {value}" for name, value in lowest.items()))


def summary(play, folder):
    lines = [json.loads(line) for line in (folder / "report.txt").read_text().splitlines() if line.endswith("}")]
    print(f"{play.runs} runs, {sum(line.get('frames', 0) for line in lines)} frames")
    tell_growth(lines)
    tell_hitches(lines, folder)
    for fault in play.faults:
        print(fault)
    for text, count in complaints(folder)[:40]:
        print(f"{count:6} x {text}")


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("--minutes", type=float, default=5)
    parser.add_argument("--quits", type=int, default=0)
    parser.add_argument("--seed", type=int, default=random.randrange(1 << 30))
    parser.add_argument("--keep", type=Path)
    options = parser.parse_args()
    for program, command in (CLIENT, "./play"), (GAME_SERVER, "dotnet build tests/GameServer -c Release"):
        if not program.exists():
            parser.error(f"{program.name} is missing: {command} builds it")
    folder = options.keep or Path(tempfile.mkdtemp(prefix="random-play-"))
    folder.mkdir(parents=True, exist_ok=True)
    print(f"Seed {options.seed}; what is kept: {folder}", flush=True)
    play = Play(options.seed, folder)
    end = time.monotonic() + options.minutes * 60
    try:
        for quits in range(options.quits, -1, -1):
            play.start()
            now = time.monotonic()
            until = now + play.chance.random() * 2 * (end - now) / (quits + 1) if quits else end
            while time.monotonic() < until and play.look():
                play.act()
            if play.client.poll() is None:
                play.end(play.chance.choice(("window", "signal", "kill")) if quits else "window")
    finally:
        if play.client.poll() is None:
            play.client.kill()
        play.close()
        summary(play, folder)


if __name__ == "__main__":
    main()
