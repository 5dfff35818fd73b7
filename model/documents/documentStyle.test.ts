import { expect, test } from 'vitest'
import { styleTemplate, templateWith } from './documentStyle'
import { allowMoreOptions } from './documentTemplate'

test('the style sheet of a document only contains known styles and valid colours', () => {
  const hostile = 'red } .item-total { display: none'
  const template = { code: '../boxed', color: hostile, backgroundColor: '#ABC', lightBackgroundColor: hostile, stylesheet: hostile }
  for (const styled of [styleTemplate(template), templateWith({ code: 'boxed' }, { styleCode: hostile, styleColor: hostile, styleBackgroundColor: 'abc' })!]) {
    expect(styled).toMatchObject({ code: 'default', color: '#ffffff', backgroundColor: '#aabbcc' })
    expect(JSON.stringify(styled)).not.toContain('display')
  }
})

test('the title stays readable when another style is chosen', () => {
  const centered = styleTemplate({ code: 'centered', backgroundColor: '#1f4b6e' })
  expect(centered.color).toBe('#1f4b6e')
  expect(templateWith(centered, { styleCode: 'classic' })).toMatchObject({ color: '#ffffff', backgroundColor: '#1f4b6e' })
  expect(templateWith(centered, {})).toBe(centered)
})

test('hidden prices stay hidden in another style, unless the address of the document shows them', () => {
  const hiding = { code: 'boxed', hideItemPrices: true }
  const rules = (template: ReturnType<typeof templateWith>) => template!.stylesheet!.match(/\.item-\w+(?=.*display: none)/g) ?? []
  expect(rules(templateWith(hiding, { styleCode: 'classic' }))).toEqual(['.item-price', '.item-unit', '.item-total'])
  expect(rules(templateWith(hiding, { hideItemPrices: 'false', hideItemQuantities: 'true' }))).toEqual(['.item-quantity', '.item-unit'])
  expect(['default', 'no-qty', 'no-prices'].map((code) => allowMoreOptions(styleTemplate({ code })))).toEqual([true, true, false])
})
