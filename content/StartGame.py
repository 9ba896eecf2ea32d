"""The first script that the client runs. Whatever the game does begins here.

`./play --boot FILE` runs another one in its place.
"""

import sys

import xlog

print("Hello from Python {}.{}".format(*sys.version_info))
xlog.info("The scripts are running.")
