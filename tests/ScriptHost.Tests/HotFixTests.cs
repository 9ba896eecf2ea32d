namespace ScriptHost.Tests;

public sealed class HotFixTests : IDisposable
{
    const int VoidSlot = 901;
    const int ResultSlot = 902;

    readonly List<object?[]> calls = [];

    public void Dispose() => HotFix.Slots[VoidSlot] = HotFix.Slots[ResultSlot] = null;

    [Fact]
    public void AFunctionInASlotRunsInPlaceOfTheBody()
    {
        Assert.Equal("own 1", Describe(1));
        HotFix.Slots[ResultSlot] = HotFix.Slots[VoidSlot] = new Function(calls);
        Assert.Equal("replaced", Describe(2));
        Do(3, "x");
        Assert.Equal(
            [
                [this, 2],
                [3, "x"],
            ],
            calls
        );
        HotFix.Slots[ResultSlot] = null;
        Assert.Equal("own 4", Describe(4));
    }

    string Describe(int number)
    {
        if (HotFix.Replaces(ResultSlot, out string result, this, number))
            return result;
        return $"own {number}";
    }

    static void Do(int number, string text)
    {
        if (HotFix.Replaces(VoidSlot, number, text))
            return;
        Assert.Fail("the body ran");
    }

    sealed class Function(List<object?[]> calls) : IHotFixFunction
    {
        public void Call(object?[] arguments) => calls.Add(arguments);

        public TResult Call<TResult>(object?[] arguments)
        {
            calls.Add(arguments);
            return (TResult)(object)"replaced";
        }
    }
}
