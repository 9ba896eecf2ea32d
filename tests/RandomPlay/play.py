#!/usr/bin/env python3
"""Plays the sample with random keyboard and mouse input on a virtual screen, and reports problems.

    tests/RandomPlay/play.py [--minutes M] [--quits N] [--seed S] [--keep FOLDER]

It presses keys, clicks, drags, scrolls, types and resizes the window. It also interrupts the network, freezes the client for a
few seconds and pauses it by removing the focus. It ends and restarts the client N times at random moments: by closing the
window, with a signal or by killing it. Sometimes a second client runs at the same time and deletes the downloads of both
(second.py). At the end it closes the window.

It requires the packages xvfb and libxtst6, the built client (./play) and the built tests/GameServer. The actions, the output of
the client and measurements of frames, memory and open files are stored in FOLDER. A summary is printed.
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
WIDTH, HEIGHT = 640, 400  # small, because the client renders without a graphics card
KEYS = ["n", "r", "t", "p", "m", "c", "h", "f", "l", "F3", "F4", "F5", "Escape", "Return", "Tab", "space", "BackSpace"]
HELD_KEYS = ["w", "a", "s", "d", "q", "e", "Left", "Right"]
# Messages that are expected: intended ones, and those about missing hardware. With error 8, the game server rejects players
# that it does not know after a restart.
EXPECTED = re.compile(r"notification|sound device|PulseAudio|ALSA|relay login response error: 8", re.IGNORECASE)


class Screen:
    """A virtual screen with a keyboard and a mouse."""

    def __init__(self):
        read_end, write_end = os.pipe()
        size = f"{2 * WIDTH}x{2 * HEIGHT}x24"
        self.server = subprocess.Popen(
            ["Xvfb", "-displayfd", str(write_end), "-screen", "0", size, "-noreset", "-nolisten", "tcp"],
            pass_fds=[write_end],
            stderr=subprocess.DEVNULL,
        )
        os.close(write_end)
        with os.fdopen(read_end) as numbers:
            self.name = ":" + numbers.readline().strip()
        self.x, self.test = CDLL("libX11.so.6"), CDLL("libXtst.so.6")
        for function, result, arguments in (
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
            getattr(self.x, function).restype, getattr(self.x, function).argtypes = result, arguments
        for function, arguments in (
            ("XTestFakeKeyEvent", [c_void_p, c_uint, c_int, c_ulong]),
            ("XTestFakeButtonEvent", [c_void_p, c_uint, c_int, c_ulong]),
            ("XTestFakeMotionEvent", [c_void_p, c_int, c_int, c_int, c_ulong]),
        ):
            getattr(self.test, function).argtypes = arguments
        self.display = self.x.XOpenDisplay(self.name.encode())
        # Ignore errors, because a window can be closed before a request arrives.
        self.ignore = CFUNCTYPE(c_int, c_void_p, c_void_p)(lambda display, error: 0)
        self.x.XSetErrorHandler(self.ignore)

    def window(self):
        """Returns the newest window with a title. The client creates windows without a title to test the screen."""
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
        has_name = self.x.XFetchName(self.display, window, byref(title))
        if title:
            self.x.XFree(title)
        return bool(has_name)

    def focus(self):
        """Gives the keyboard focus to the window and moves the window to the corner of the screen, so that mouse positions
        match."""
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
        self.rng = random.Random(seed)
        self.folder = folder
        self.screen = Screen()
        self.actions = open(folder / "actions.txt", "a", buffering=1)
        self.problems = []
        self.runs = 0
        self.second = None
        with socket.socket() as free:
            free.bind(("127.0.0.1", 0))
            self.port = free.getsockname()[1]
        self.start_server()
        settings = folder / "data/vosk-client/settings.json"
        settings.parent.mkdir(parents=True, exist_ok=True)
        settings.write_text(json.dumps({"window.width": WIDTH, "window.height": HEIGHT}))

    def log_action(self, action):
        self.actions.write(f"{time.monotonic():.3f} {action}\n")

    def start_server(self):
        port = str(self.port)
        self.server = subprocess.Popen([str(GAME_SERVER), port, port], stdout=subprocess.DEVNULL)
        self.stopped_servers = []

    def environment(self):
        environment = {
            **os.environ,
            "SDL_AUDIO_DRIVER": "dummy",
            "XDG_DATA_HOME": str(self.folder / "data"),
            "RANDOM_PLAY_REPORT": str(self.folder / "report.txt"),
            "RANDOM_PLAY_SEED": str(self.rng.randrange(1 << 30)),
            "RANDOM_PLAY_SERVER": str(self.port),
        }
        environment.pop("WAYLAND_DISPLAY", None)
        return environment

    def start(self):
        self.runs += 1
        self.size = WIDTH, HEIGHT
        self.output = self.folder / f"run{self.runs}.txt"
        with open(self.output, "w") as output:
            # Use a separate session. Otherwise, a shell that exits while the client is frozen would end the client, too.
            self.client = subprocess.Popen(
                [str(CLIENT), "--boot", str(HERE / "watch.py")],
                env=self.environment() | {"DISPLAY": self.screen.name, "SDL_VIDEODRIVER": "x11"},
                stdout=output,
                stderr=subprocess.STDOUT,
                start_new_session=True,
            )
        self.log_action(f"started run {self.runs}, process {self.client.pid}")

    def act(self):
        rng, screen = self.rng, self.screen
        weights = {
            self.press: 10,
            self.hold: 8,
            self.click: 10,
            self.drag: 4,
            self.wheel: 3,
            self.type_text: 2,
            self.resize: 1.5,
            self.toggle_network: 1,
            self.freeze: 0.3,
            self.pause: 1,
            self.start_second_client: 0.3,
        }
        action = rng.choices(list(weights), list(weights.values()))[0]
        screen.focus()
        action()
        time.sleep(rng.random() * 0.6)

    def random_position(self):
        # Use a position near the menu in half of the cases, because most controls are there.
        x = (
            self.rng.randrange(self.size[0])
            if self.rng.random() < 0.5
            else self.size[0] - self.rng.randrange(self.size[0] * 2 // 3 + 1)
        )
        return max(x, 0), self.rng.randrange(self.size[1])

    def press(self):
        key = self.rng.choice(KEYS)
        self.log_action(f"key {key}")
        self.screen.key(key, 1)
        time.sleep(0.08)
        self.screen.key(key, 0)

    def hold(self):
        key = self.rng.choice(HELD_KEYS)
        seconds = self.rng.random() * 2
        self.log_action(f"hold {key} for {seconds:.1f} s")
        self.screen.key(key, 1)
        time.sleep(seconds)
        self.screen.key(key, 0)

    def click(self):
        x, y = self.random_position()
        self.log_action(f"click {x} {y}")
        self.screen.move(x, y)
        self.screen.button(1, 1)
        time.sleep(0.08)
        self.screen.button(1, 0)

    def drag(self):
        (x, y), (to_x, to_y) = self.random_position(), self.random_position()
        self.log_action(f"drag {x} {y} to {to_x} {to_y}")
        self.screen.move(x, y)
        self.screen.button(1, 1)
        for i in range(1, 11):
            self.screen.move(x + (to_x - x) * i // 10, y + (to_y - y) * i // 10)
            time.sleep(0.03)
        self.screen.button(1, 0)

    def wheel(self):
        self.log_action("wheel")
        self.screen.move(*self.random_position())
        for _ in range(self.rng.randrange(1, 6)):
            self.screen.button(self.rng.choice((4, 5)), 1)
            self.screen.button(4, 0)
            self.screen.button(5, 0)

    def type_text(self):
        self.log_action("type")
        for _ in range(self.rng.randrange(1, 12)):
            key = self.rng.choice("abcdefghijklmnopqrstuvwxyz")
            self.screen.key(key, 1)
            self.screen.key(key, 0)

    def resize(self):
        self.size = self.rng.choice(((WIDTH, HEIGHT), (320, 180), (1280, 720), (333, 777), (1, 1), (800, 450), (500, 500)))
        self.log_action(f"resize {self.size}")
        self.screen.resize(*self.size)
        self.size = max(self.size[0], 2), max(self.size[1], 2)

    def toggle_network(self):
        """Interrupts or restores the connection to all servers. The game server may be restarted, so that it loses its data."""
        self.log_action("network " + ("restored" if self.stopped_servers else "interrupted"))
        if self.stopped_servers:
            self.restore_network()
            if self.rng.random() < 0.5:
                self.server.kill()
                self.server.wait()
                self.start_server()
            return
        children = Path(f"/proc/{self.client.pid}/task/{self.client.pid}/children")
        self.stopped_servers = [self.server.pid]
        # The sample starts its own web server for downloads.
        for child in children.read_text().split() if children.exists() else []:
            if "http.server" in Path(f"/proc/{child}/cmdline").read_text():
                self.stopped_servers.append(int(child))
        for process in self.stopped_servers:
            send_signal(process, signal.SIGSTOP)

    def restore_network(self):
        for process in self.stopped_servers:
            send_signal(process, signal.SIGCONT)
        self.stopped_servers = []

    def freeze(self):
        self.log_action("freeze")
        self.client.send_signal(signal.SIGSTOP)
        time.sleep(self.rng.random() * 3)
        self.client.send_signal(signal.SIGCONT)

    def pause(self):
        """Removes the focus for a while. The client pauses without focus: see watch.py."""
        self.log_action("pause")
        self.screen.unfocus()
        time.sleep(self.rng.random() * 4)

    def start_second_client(self):
        """Starts a second client with the same data, unless one is still running. It ends after 300 frames."""
        if self.second and self.second.poll() is None:
            return
        self.check_second()
        self.log_action("second client")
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
            self.problems.append(f"second client: exit code {code}")

    def end(self, method):
        """Ends the client. It must exit with code 0 after its window is closed or after a signal."""
        self.log_action(f"end by {method}")
        if method == "kill":
            self.client.kill()
        elif method == "signal":
            self.client.terminate()
        else:
            while not self.screen.window() and self.client.poll() is None:
                time.sleep(0.05)
            self.screen.close_window()
        try:
            code = self.client.wait(15)
            # A client without any output may not have installed its signal handler yet.
            was_starting = method == "signal" and code == -signal.SIGTERM and not self.output.stat().st_size
            if method != "kill" and code != 0 and not was_starting:
                self.problems.append(f"run {self.runs}: exit code {code} after {method}")
        except subprocess.TimeoutExpired:
            self.problems.append(f"run {self.runs}: does not exit after {method}")
            self.client.kill()
            self.client.wait()

    def is_running(self):
        """Returns whether the client is still running, and records a problem if it is not."""
        if (code := self.client.poll()) is not None:
            self.problems.append(f"run {self.runs}: exited unexpectedly with code {code}")
        return code is None

    def close(self):
        self.restore_network()  # A stopped web server of the sample would otherwise never exit.
        self.check_second()
        self.server.kill()
        self.server.wait()
        self.screen.close()


def send_signal(process, action):
    try:
        os.kill(process, action)
    except ProcessLookupError:
        pass


def find_messages(folder):
    """Returns the warnings and errors in the logs and how often each one occurred, without times and numbers."""
    results = {}
    for log in [*folder.glob("data/**/*.log"), *folder.glob("run*.txt"), folder / "second.txt"]:
        for line in log.read_text(errors="replace").splitlines() if log.exists() else []:
            if re.search(r"\b(error|warn(ing)?|critical|exception|traceback)\b", line, re.IGNORECASE) and not EXPECTED.search(
                line
            ):
                pattern = re.sub(r"\d+", "#", re.sub(r"^[\[\d:., \]-]+", "", line))[:200]
                results[pattern] = results.get(pattern, 0) + 1
    return sorted(results.items(), key=lambda item: -item[1])


def find_slow_operations(folder):
    """Returns the start, the end and the name of slow operations, in seconds, from the recordings of the client."""
    results = []
    for recording in folder.glob("data/vosk-client/frames_*.json"):
        with open(recording, errors="replace") as lines:
            for part in re.finditer(r'"name":"([^"]+)","ph":"X",.*"ts":(\d+),"dur":(\d{5,})', "".join(lines)):
                if part[1] != "Frame":
                    results.append((int(part[2]) / 1e6, (int(part[2]) + int(part[3])) / 1e6, part[1]))
    return results


def print_hitches(lines, folder):
    """Prints the frames that took much longer than their neighbors, first those in which the client was busy. In the others it
    waited, for example for the screen or because the computer was busy with other tasks."""
    hitches = sorted((line for line in lines if "hitch" in line), key=lambda line: -line["busy"])
    busy = sum(line["busy"] > 50 for line in hitches)
    print(f"{len(hitches)} frames were much longer than their neighbors, {busy} of them with a busy client")
    actions = [line.split(" ", 1) for line in (folder / "actions.txt").read_text().splitlines()]
    parts = find_slow_operations(folder) if hitches else []
    for hitch in hitches[:30]:
        since, until = hitch["since"], hitch["until"]
        before = [action for time_stamp, action in actions if float(time_stamp) <= until][-3:]
        operations = [
            (min(end, until) - max(start, since), name) for start, end, name in parts if start < until and end > since
        ]
        operations = ", ".join(
            f"{name} {length * 1000:.0f}" for length, name in sorted(operations, reverse=True) if length > 0.01
        )
        print(f"    {hitch['hitch']} ms ({hitch['busy']} busy: {operations}) at {until:.1f}, after {', '.join(before)}")


def print_growth(lines):
    """Prints the minimum values of each tenth of the longest run. Rising values indicate leaks."""
    runs = {}
    for line in lines:
        if "memory" in line:
            runs.setdefault(line["run"], []).append(line)
    longest = max(runs.values(), key=len, default=[])
    size = max(len(longest) // 10, 1)
    for start in range(0, len(longest), size):
        part = longest[start : start + size]
        minimums = {
            name: min(line[name] for line in part) for name in ("median", "memory", "files", "threads", "python", "roots")
        }
        print("    " + ", ".join(f"{name} {value}" for name, value in minimums.items()))


def print_summary(play, folder):
    lines = [json.loads(line) for line in (folder / "report.txt").read_text().splitlines() if line.endswith("}")]
    print(f"{play.runs} runs, {sum(line.get('frames', 0) for line in lines)} frames")
    print_growth(lines)
    print_hitches(lines, folder)
    for problem in play.problems:
        print(problem)
    for text, count in find_messages(folder)[:40]:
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
            parser.error(f"{program.name} is missing. Build it with: {command}")
    folder = options.keep or Path(tempfile.mkdtemp(prefix="random-play-"))
    folder.mkdir(parents=True, exist_ok=True)
    print(f"Seed: {options.seed}, results: {folder}", flush=True)
    play = Play(options.seed, folder)
    end = time.monotonic() + options.minutes * 60
    try:
        for quits in range(options.quits, -1, -1):
            play.start()
            now = time.monotonic()
            until = now + play.rng.random() * 2 * (end - now) / (quits + 1) if quits else end
            while time.monotonic() < until and play.is_running():
                play.act()
            if play.client.poll() is None:
                play.end(play.rng.choice(("window", "signal", "kill")) if quits else "window")
    finally:
        if play.client.poll() is None:
            play.client.kill()
        play.close()
        print_summary(play, folder)


if __name__ == "__main__":
    main()
