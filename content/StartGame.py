"""The first script that the client runs. Whatever the game does begins here.

This one starts a sample, content/Assets/Package/scripts/sample. Change it and start ./play again, or run a script of your own in
place of this one: ./play --boot FILE. It can do all that is done here; with "import stores" it has the assets, shaders included.

The client's classes are imported from modules that are named like their namespaces, and have the same members as in C#. A value
that belongs to a class itself is a pair of functions: Time.timeScale is Time.get_timeScale() and Time.set_timeScale(2).
dir(Engine) lists the classes. After "from pydoc import help", help(Camera) shows what a camera has and what its methods take.
Vectors and rotations come from vosk_math.

After this script ends, scripts get their turn each frame through LogicConfig.set_LogicTick, as the sample does.

What scripts print is seen in the terminal and in the log file, what they write with xlog in the log file alone.
"""

import sys

import stores
import sample

sample.start()
print("Hello from Python {}.{}".format(*sys.version_info))
