using System.Text;
using Ambrix.AssetBundles;

// Changes packed stores without end, until somebody kills it: StoreWriter SOURCES SEED FOLDER...
// Each folder has two stores and a thread of its own. Each change is announced on standard output before it begins, behind the
// number of its folder, and ends with the line "done". The files in SOURCES, which are named 0, 1, 2, ..., become members.
string[] sources = Directory.GetFiles(args[0]);
Stream output = Console.OpenStandardOutput();
for (int i = 2; i < args.Length; i++)
{
    int folder = i - 2;
    new Thread(() => Change(folder, args[folder + 2], new Random(int.Parse(args[1]) + folder))).Start();
}

void Change(int number, string folder, Random random)
{
    Say("opening");
    WritableStore[] stores =
    [
        new PackedFile(Path.Combine(folder, "first")),
        new VirtualFileSystem(Path.Combine(folder, "second"), Path.Combine(folder, "second.npk")),
    ];
    Say("open");
    while (true)
    {
        int store = random.Next(stores.Length);
        string name = $"member{random.Next(12)}";
        if (random.Next(4) > 0 || !stores[store].Contains(name))
        {
            string source = sources[random.Next(sources.Length)];
            Say($"{store} {name} {Path.GetFileName(source)}");
            if (stores[store].AddFile(name, source) < 0)
                throw new InvalidOperationException("not added");
        }
        else
        {
            Say($"{store} {name} -");
            stores[store].RemoveFile(name);
        }
        Say("done");
    }

    // In one piece, whatever the other threads say.
    void Say(string what) => output.Write(Encoding.ASCII.GetBytes($"{number} {what}\n"));
}
