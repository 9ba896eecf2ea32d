using System.Text;
using Ambrix.AssetBundles;

// Changes packed stores until the process is killed:
//
//     StoreWriter SOURCES SEED DIRECTORY...
//
// Each directory has two stores and a separate thread. Before each change, the program writes the index of the directory and
// the change to standard output; after the change, it writes "done". The files in SOURCES, which are named 0, 1, 2, ..., are
// added to the stores.
string[] sources = Directory.GetFiles(args[0]);
Stream output = Console.OpenStandardOutput();
for (int i = 2; i < args.Length; i++)
{
    int index = i - 2;
    new Thread(() => Change(index, args[index + 2], new Random(int.Parse(args[1]) + index))).Start();
}

void Change(int index, string directory, Random random)
{
    Write("opening");
    WritableStore[] stores =
    [
        new PackedFile(Path.Combine(directory, "first")),
        new VirtualFileSystem(Path.Combine(directory, "second"), Path.Combine(directory, "second.npk")),
    ];
    Write("open");
    while (true)
    {
        int store = random.Next(stores.Length);
        string name = $"member{random.Next(12)}";
        if (random.Next(4) > 0 || !stores[store].Contains(name))
        {
            string source = sources[random.Next(sources.Length)];
            Write($"{store} {name} {Path.GetFileName(source)}");
            if (stores[store].AddFile(name, source) < 0)
                throw new InvalidOperationException("not added");
        }
        else
        {
            Write($"{store} {name} -");
            stores[store].RemoveFile(name);
        }
        Write("done");
    }

    // Write each line with a single call, so that the output of the threads does not mix.
    void Write(string line) => output.Write(Encoding.ASCII.GetBytes($"{index} {line}\n"));
}
