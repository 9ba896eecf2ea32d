"""The first script that the client runs.

It starts the sample game in content/Assets/Package/scripts/sample. Change this file and run ./play again, or run your own
script instead: ./play --boot FILE. Your script can do everything that this one does. After "import stores" it can load assets,
including shaders.

Import the client's classes from modules that are named like their namespaces, such as Engine. The classes have the same members
as in C#. A static property is a pair of functions: Time.timeScale is Time.get_timeScale() and Time.set_timeScale(2).
dir(Engine) lists the classes. After "from pydoc import help", help(Camera) shows the members of a camera and their parameters.
Vectors and rotations are in vosk_math.

To run code in every frame, pass a function to LogicConfig.set_LogicTick, as the sample does.

print() writes to the terminal and to the log file, xlog only to the log file.
"""

import sys

import stores
import sample

sample.start()
print("Hello from Python {}.{}".format(*sys.version_info))
