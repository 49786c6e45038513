#pragma once

#include <deque>
#include <variant>

#include "platform/kernel/geometry/store.h"

// What geometry writes, kept in order and typed, so that reading back in another order is noticed.
class numbers_in_memory : public field_sink, public field_source {
public:
    void put(int value) override { fields.emplace_back(value); }
    void put(double value) override { fields.emplace_back(value); }
    int get_int() override { return take<int>(); }
    double get_double() override { return take<double>(); }

    std::deque<std::variant<int, double>> fields;

private:
    template <class T>
    T take() {
        if (fields.empty()) throw std::out_of_range("end of the data");
        T const value = std::get<T>(fields.front());
        fields.pop_front();
        return value;
    }
};
