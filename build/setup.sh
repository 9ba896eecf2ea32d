# Sourced by ./play, ./check and ./bench, which set "here" to the project's folder: the environment for programs, and functions
# that check the folder and install missing Debian packages.

# Other users may have put files into the current directory, so no program is taken from there: PATH keeps only absolute
# directories.
path=
while IFS= read -r -d : directory; do
    [[ $directory != /* ]] || path+=$directory:
done <<<"$PATH:"
path=${path%:}
export PATH=${path:-/usr/bin}
# By default the .NET host prefers libraries in "opt/coreservicing" below the current directory. This makes it look in a
# directory that only the administrator can change.
export CORE_SERVICING=/

export DOTNET_NOLOGO=1 DOTNET_CLI_TELEMETRY_OPTOUT=1 DOTNET_CLI_UI_LANGUAGE=en
# The tools then run without the ICU library, as the client does.
export DOTNET_SYSTEM_GLOBALIZATION_INVARIANT=1

dotnet=$(type -P dotnet) || {
    echo "The .NET 10 SDK is missing, or its folder is not in PATH: https://dotnet.microsoft.com/download" >&2
    exit 1
}

# The client looks for .NET in the system's folder, unless DOTNET_ROOT names another one. The command of some version managers
# is a script that is not in the .NET folder.
if [ -z "${DOTNET_ROOT-}" ] && [ ! "$dotnet" -ef /usr/share/dotnet/dotnet ]; then
    dotnet=$(readlink -f "$dotnet")
    [ ! -d "${dotnet%/*}/host/fxr" ] || export DOTNET_ROOT=${dotnet%/*}
fi

# check_folder: ends the script if MSBuild would misread the name of the project's folder.
check_folder() {
    local misread='[":;*?|\]|%[0-9A-Fa-f]{2}'
    [[ $here =~ $misread ]] || return 0
    echo "The client cannot be built in $here:" \
        "rename the folder whose name contains \" : ; * ? | \\ or % before two hexadecimal digits." >&2
    exit 1
}

# The packages that the client needs: encrypted connections, also to game servers; OpenGL; the libraries that SDL loads for
# windows, input and sound; the video decoder; Chinese fonts and line breaking; and Python with the modules that the scripts
# import.
client_packages="ca-certificates libssl3 libsodium23
    libgl1 libegl1 libgl1-mesa-dri
    libx11-6 libxext6 libxcursor1 libxi6 libxfixes3 libxrandr2 libxrender1 libxss1
    libwayland-client0 libwayland-cursor0 libwayland-egl1 libdecor-0-0 libdecor-0-plugin-1-cairo libxkbcommon0 libdbus-1-3
    libasound2 libpulse0
    ffmpeg
    fonts-wqy-microhei libunibreak1
    python3 python3-msgpack python3-ujson python3-bson-ext"

# install_packages PACKAGE...: installs missing packages. If this fails, it prints a message, sets packages_missing and
# continues, because the client can run without some of the packages.
install_packages() {
    command -v dpkg-query >/dev/null || return 0
    local installed missing="" package
    # The names as " a b c ", including names that renamed packages provide.
    installed=$(dpkg-query -W -f '${db:Status-Status} ${Package}, ${Provides}\n' |
        sed -n 's/^installed//; T; s/([^)]*)//g; p' | tr -s ', \n' ' ')
    for package in "$@"; do
        [[ $installed == *" $package "* ]] || missing+=" $package"
    done
    [ -n "$missing" ] || return 0

    echo "Installing$missing" >&2
    local as_root=""
    [ "$(id -u)" = 0 ] || as_root=sudo
    if ! { $as_root apt-get update -qq &&
        $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing; } >/dev/null; then
        echo "These packages are missing and could not be installed:$missing" >&2
        packages_missing=yes
    fi
}

# install_client [PACKAGE...]: installs the packages that the client needs, and additional packages. The package of the Python
# library contains the distribution's Python version in its name.
install_client() {
    install_packages $client_packages "$@"
    [ ! -e /usr/bin/python3 ] || install_packages "lib$(readlink /usr/bin/python3)"
}
