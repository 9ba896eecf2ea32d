/*
 * Checks that StandardLibrary packs Python's library into an archive with a checksum file, and
 * repairs either one when Ensure is called again. The first test keeps the bytes of the first
 * build, damages one file at a time and compares every rebuild with them. The second passes the
 * path of a file where a directory is needed.
 */
using System.IO.Compression;
using Interpreter.CApi;
using Interpreter.Runtime;
using Tests;
using Tests.Scripts;

namespace Interpreter.Tests.Runtime;

public sealed class StandardLibraryTests : IDisposable
{
    readonly TempDirectory directory = new();

    public void Dispose() => directory.Dispose();

    [Fact]
    public void InvalidArchiveIsRebuilt() =>
        Python.Run(() =>
        {
            var library = new StandardLibrary(PythonInstallation.Find(), directory.Path);
            library.Ensure();
            Assert.Equal($"python3{PythonLibrary.Version.Minor}.zip", Path.GetFileName(library.Archive));
            byte[] expected = File.ReadAllBytes(library.Archive);
            using (ZipArchive archive = ZipFile.OpenRead(library.Archive))
                Assert.NotNull(archive.GetEntry("encodings/__init__.py"));

            // Dates the intact archive back by a day, so that a second Ensure that rewrote it
            // would show up as a newer time.
            DateTime writeTime = File.GetLastWriteTimeUtc(library.Archive).AddDays(-1);
            File.SetLastWriteTimeUtc(library.Archive, writeTime);
            library.Ensure();
            Assert.Equal(writeTime, File.GetLastWriteTimeUtc(library.Archive));

            string checksumFile = library.Archive + ".sha256";
            // The cases run in sequence, and each relies on the repair before it. Comparing bytes
            // also requires that two builds from the same installation are identical.
            foreach (
                Action damage in (Action[])
                    [
                        () => File.Delete(library.Archive),
                        () => File.WriteAllBytes(library.Archive, expected[..^1]),
                        () => File.WriteAllText(checksumFile, File.ReadAllText(checksumFile).Replace("3.", "4.")),
                    ]
            )
            {
                damage();
                library.Ensure();
                Assert.Equal(expected, File.ReadAllBytes(library.Archive));
            }
            // The two files are the archive and its checksum, so a rebuild must not leave
            // temporary files behind.
            Assert.Equal(2, Directory.GetFiles(directory.Path).Length);
        });

    [Fact]
    public void UnwritableArchiveThrowsClearMessage() =>
        Python.Run(() =>
        {
            string file = directory["file"];
            File.WriteAllText(file, "");
            PythonLibraryException exception = Assert.Throws<PythonLibraryException>(
                new StandardLibrary(PythonInstallation.Find(), file).Ensure
            );
            Assert.StartsWith($"Cannot write Python's standard library to {file}", exception.Message);
        });
}
