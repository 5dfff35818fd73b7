import { expect, test } from 'vitest'
import { styleTemplate, templateWith } from './documentStyle'
import { allowMoreOptions } from './documentTemplate'

test('nothing but known styles and colours gets into the style sheet of a document', () => {
  const hostile = 'red } .item-total { display: none'
  const template = { code: '../boxed', color: hostile, backgroundColor: '#ABC', lightBackgroundColor: hostile, stylesheet: hostile }
  for (const styled of [styleTemplate(template), templateWith({ code: 'boxed' }, { styleCode: hostile, styleColor: hostile, styleBackgroundColor: 'abc' })!]) {
    expect(styled).toMatchObject({ code: 'default', color: '#ffffff', backgroundColor: '#aabbcc' })
    expect(JSON.stringify(styled)).not.toContain('display')
  }
})

test('another style than the document\'s has a title that can be read', () => {
  const centered = styleTemplate({ code: 'centered', backgroundColor: '#1f4b6e' })
  expect(centered.color).toBe('#1f4b6e')
  expect(templateWith(centered, { styleCode: 'classic' })).toMatchObject({ color: '#ffffff', backgroundColor: '#1f4b6e' })
  expect(templateWith(centered, {})).toBe(centered)
})

test('what the user hides stays hidden in another style, until an address asks for it', () => {
  const hiding = { code: 'boxed', hideItemPrices: true }
  const rules = (template: ReturnType<typeof templateWith>) => template!.stylesheet!.match(/\.item-\w+(?=.*display: none)/g) ?? []
  expect(rules(templateWith(hiding, { styleCode: 'classic' }))).toEqual(['.item-price', '.item-unit', '.item-total'])
  expect(rules(templateWith(hiding, { hideItemPrices: 'false', hideItemQuantities: 'true' }))).toEqual(['.item-quantity', '.item-unit'])
  expect(['default', 'no-qty', 'no-prices'].map((code) => allowMoreOptions(styleTemplate({ code })))).toEqual([true, true, false])
})
