// The reference for BoundaryBenchmark: the same functions in C++, written as in the pybind11 manual.
#include <pybind11/operators.h>
#include <pybind11/pybind11.h>
#include <chrono>
#include <string>
namespace py = pybind11;

struct Thing {
    explicit Thing(int size) : size(size) {}
    double move(double distance, const std::string& name) { total += distance; return total + double(name.size()); }
    int size;
    double total = 0;
};

struct Vector3 {
    float x, y, z;
    Vector3 operator+(const Vector3& o) const { return {x + o.x, y + o.y, z + o.z}; }
};

PYBIND11_MODULE(pybind_boundary, m) {
    m.def("Add", [](int a, int b) { return a + b; });
    py::class_<Thing>(m, "Thing")
        .def(py::init<int>())
        .def("Move", &Thing::move)
        .def_property("size", [](Thing& t) { return t.size; }, [](Thing& t, int size) { t.size = size; });
    py::class_<Vector3>(m, "Vector3")
        .def(py::init<float, float, float>())
        .def(py::self + py::self)
        .def_readwrite("x", &Vector3::x);
    // Calls a script function repeatedly and returns the average time of a call in nanoseconds.
    m.def("CallBack", [](py::object f, int times) {
        auto start = std::chrono::steady_clock::now();
        int r = 0;
        for (int i = 0; i < times; i++) r = f(i, 1000).cast<int>();
        double ns = std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count();
        if (r != times - 1 + 1000) throw std::runtime_error("wrong result");
        return ns / times;
    });
}
