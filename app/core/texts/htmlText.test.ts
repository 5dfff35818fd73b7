// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { htmlToString } from './htmlText'

// The doubled line break ends as one space. A maximum of 10 keeps 10 characters, and the dots come
// on top.
test.each<[string, number | undefined, string]>([
  ['<p>Roof &amp; <b>walls</b></p>\n\n<p>Done</p>\r\n', undefined, 'Roof & walls Done '],
  ['Twelve signs', 12, 'Twelve signs'],
  ['Twelve signs', 10, 'Twelve sig...'],
])('%o up to %o is %o', (markup, maximum, text) => expect(htmlToString(markup, maximum)).toBe(text))
