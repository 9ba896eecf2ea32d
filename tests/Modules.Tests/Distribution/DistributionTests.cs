/*
 * Checks which packages a Python script can import from an installation's package directory: the
 * test writes a small fake site-packages tree, installs the distribution modules for it, and runs
 * a script that imports permitted names and expects ImportError for the rest.
 */
using Interpreter.Runtime;
using Modules.Distribution;
using Tests;
using Tests.Scripts;

namespace Modules.Tests.Distribution;

public class DistributionTests
{
    /// <summary>
    /// Scripts can import a few known packages, whose native modules have other names, but no other packages in the same
    /// directory.
    /// </summary>
    [Fact]
    public void ScriptsCanImportOnlyKnownPackages() =>
        Python.Run(() =>
        {
            using var directory = new TempDirectory();
            // The object is created only in _cmsgpack, so the script's identity check fails if
            // importing _cmsgpack directly loads a second copy of the module.
            directory.WriteFile("site-packages/msgpack/__init__.py", "from msgpack._cmsgpack import made"u8);
            directory.WriteFile("site-packages/msgpack/_cmsgpack.py", "made = object()"u8);
            directory.WriteFile("site-packages/ujson.py", ""u8);
            directory.WriteFile("site-packages/stranger.py", ""u8);
            // The script's cleanup deletes the last entry of sys.meta_path, so nothing else may
            // append one between this call and the end of the script.
            DistributionModules.Install(new PythonInstallation(directory.Path, directory.Path));
            Python.Execute(
                """
                import sys
                path, sys.path = sys.path, []    # as in the client, no other modules are found
                try:
                    import _cmsgpack, msgpack, ujson
                    assert _cmsgpack.made is msgpack.made
                    for name in '_cbson', 'stranger':
                        try: __import__(name)
                        except ImportError: pass
                        else: raise AssertionError(name)
                finally:
                    sys.path = path
                    del sys.meta_path[-1]
                    for name in [name for name in sys.modules if 'msgpack' in name or name == 'ujson']: del sys.modules[name]
                """
            );
        });
}
