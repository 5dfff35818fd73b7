type LabelKey = 'CALC.NUMERIC' | 'CALC.MONEY' | 'CALC.LENGTH' | 'CALC.AREA'

/** Returns the types of numbers to choose from: plain, money, or a length or an area with its unit. */
export const buildNumericUnitCategories = (text: (key: LabelKey) => string) => [
  { label: text('CALC.NUMERIC') },
  { category: 'money', label: text('CALC.MONEY') },
  { category: 'length', label: text('CALC.LENGTH') },
  { category: 'length', unit: "'", label: 'Imperial (ft)' },
  { category: 'length', unit: '"', label: 'Imperial (in)' },
  { category: 'length', unit: 'm', label: 'Metric (m)' },
  { category: 'area', label: text('CALC.AREA') },
  { category: 'area', unit: 'ft2', label: 'Imperial (ft2)' },
  { category: 'area', unit: 'in2', label: 'Imperial (in2)' },
  { category: 'area', unit: 'm2', label: 'Metric (m2)' },
]
