/*
 * Checks that a module's static Instance is null and logs an error until the first construction,
 * after which a second construction throws; the steps depend on this order.
 */
using Ambrix.AssetBundles;
using Tests;

namespace Assets.Tests;

public class ModuleSingletonTests
{
    sealed class Module : ModuleSingleton<Module>;

    [Fact]
    public void SecondModuleInstanceIsRejected()
    {
        using var log = new LogCapture();
        Assert.Null(Module.Instance);
        Assert.Equal(["Module is not create."], log.Errors);
        var module = new Module();
        Assert.Same(module, Module.Instance);
        Assert.Equal("Module instance already created.", Assert.Throws<InvalidOperationException>(() => new Module()).Message);
    }
}
