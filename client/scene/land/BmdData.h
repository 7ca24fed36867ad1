#pragma once

// A map of the world with a byte for each land block. What a byte means is told by whoever uses the map.

#include <vector>

#include "client/data/DataObject.h"

class BmdData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::BmdData;

    uint32_t Columns() const { return columns; }
    uint32_t Rows() const { return rows; }
    void Resize(uint32_t newRows, uint32_t newColumns) {
        rows = newRows;
        columns = newColumns;
        bytes.assign(size_t{rows} * columns, 0);
    }

    // By block coordinates: rows go east, and columns north. Outside, the first byte answers; 0 where there is none.
    uint8_t ByteAt(int32_t x, int32_t y) const {
        const auto row = static_cast<uint32_t>(x), column = static_cast<uint32_t>(y);
        if (row < rows && column < columns) return bytes[size_t{row} * columns + column];
        return bytes.empty() ? 0 : bytes[0];
    }
    void SetByte(uint32_t x, uint32_t y, uint8_t byte) { bytes[size_t{x} * columns + y] = byte; }

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void Reset() override { Resize(0, 0); }

private:
    uint32_t columns = 0;
    uint32_t rows = 0;
    std::vector<uint8_t> bytes;
};
