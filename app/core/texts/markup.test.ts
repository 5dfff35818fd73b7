// @vitest-environment jsdom
import { createApp, h } from 'vue'
import { expect, test } from 'vitest'
import { safeLink } from '../navigation/links'
import { escapeMarkup, Markup } from './markup'

/**
 * Vue draws null, which drawMarkup returns for removed elements, as an empty comment; these are
 * taken out before comparing.
 */
function shown(text: string) {
  const place = document.createElement('div')
  createApp(() => h(Markup, { text })).mount(place)
  return place.innerHTML.replace(/<!--.*?-->/g, '')
}

// The empty components object inherits 'constructor', so that row fails if the lookup counts
// inherited names.
test.each([
  ['Plain & simple', 'Plain &amp; simple'],
  ['<b class="x" onclick="steal()">Bold</b><br>next', '<b class="x">Bold</b><br>next'],
  ['<script>steal()</script><img src=x onerror=steal()><svg><a>x</a></svg>safe', 'safe'],
  ['<constructor>text</constructor>', 'text'],
  ['<form><i>text</i> stays</form>', '<i>text</i> stays'],
  ['<a href="javascript:steal()">here</a>', '<a target="_blank" rel="noopener">here</a>'],
  [`Delete ${escapeMarkup('<b>Bob</b>')}?`, 'Delete &lt;b&gt;Bob&lt;/b&gt;?'],
])('%s', (text, expected) => {
  expect(shown(text)).toBe(expected)
})

// A colon after the question mark names no scheme. Browsers ignore a leading space and line breaks
// in an address, so the sixth row would run as a script.
test.each([
  ['estimate/4?x=a:b', true],
  ['https://example.com', true],
  ['maps:?q=Ottawa', true],
  ['tel:613', true],
  ['javascript:steal()', false],
  [' java\nscript:steal()', false],
  ['data:text/html,x', false],
])('the link %j may be followed: %s', (address, followed) => {
  expect(safeLink(address)).toBe(followed ? address : undefined)
})
