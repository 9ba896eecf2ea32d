using Interpreter.Runtime;
using Modules.Distribution;
using Tests.Scripts;

namespace Modules.Tests.Distribution;

public class DistributionTests
{
    /// <summary>Scripts get the few packages that they know, their native parts under other names, and nothing else that lies there.</summary>
    [Fact]
    public void ScriptsImportThePackagesThatTheyKnow() =>
        Python.Run(() =>
        {
            string folder = Directory.CreateTempSubdirectory("packages-").FullName;
            string packages = Path.Combine(folder, "site-packages");
            Directory.CreateDirectory(Path.Combine(packages, "msgpack"));
            File.WriteAllText(Path.Combine(packages, "msgpack", "__init__.py"), "from msgpack._cmsgpack import made");
            File.WriteAllText(Path.Combine(packages, "msgpack", "_cmsgpack.py"), "made = object()");
            File.WriteAllText(Path.Combine(packages, "ujson.py"), "");
            File.WriteAllText(Path.Combine(packages, "stranger.py"), "");
            try
            {
                DistributionModules.Install(new PythonInstallation(folder, folder));
                Python.Execute(
                    """
                    import sys
                    path, sys.path = sys.path, []    # as in the client, nothing is found by itself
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
            }
            finally
            {
                Directory.Delete(folder, recursive: true);
            }
        });
}
