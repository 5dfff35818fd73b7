
-- Converts feet, square feet and cubic yards to metric units, in steps of 0.5.
local givePieces, part = give, { length = 0.3048, area = 0.3048 ^ 2, volume = 0.9144 ^ 3 }
local function give(line, quantity, step)
  local kind = measured[line]
  givePieces(line, quantity * (part[kind] or 1), step or kind and 0.5)
end
