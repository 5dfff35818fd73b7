import { dirname, relative, resolve } from 'node:path'
import stylistic from '@stylistic/eslint-plugin'
import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'

/** The floors of the application, lowest first: a folder may import what stands before it, never what stands behind. */
const floors = ['core', 'controls', 'calc', 'focus', 'header', 'menu', 'auth', 'home']

/** Where a file belongs: a floor of the application, or one of the other parts of the house. */
function place(file) {
  const [part, floor, ...rest] = relative(import.meta.dirname, file).split(/[\\/]/)
  return part === 'app' && rest.length ? floor : part === 'app' ? 'shell' : part
}

const arrows = {
  create(context) {
    function check(node) {
      if (!node.source?.value.startsWith?.('.')) return
      const from = place(context.filename)
      const to = place(resolve(dirname(context.filename), node.source.value))
      const up = floors.includes(from) && (to === 'shell' || floors.indexOf(to) > floors.indexOf(from))
      const across = (from === 'model' && to !== 'model') || (from === 'server' && !['server', 'model'].includes(to))
        || ((floors.includes(from) || from === 'shell') && to === 'server')
      if (up || across) context.report({ node, message: `${from} must not import ${to}: use an event, a lazy import() or model/` })
    }
    return { ImportDeclaration: check, ExportNamedDeclaration: check, ExportAllDeclaration: check }
  },
}

export default ts.config(
  { ignores: ['build', 'data'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/essential'],
  {
    plugins: { '@stylistic': stylistic, house: { rules: { arrows } } },
    languageOptions: { parserOptions: { parser: ts.parser, extraFileExtensions: ['.vue'] } },
    rules: {
      'house/arrows': 'error',
      'no-restricted-imports': ['error', { paths: [{ name: 'vue', importNames: ['defineAsyncComponent'], message: 'Use late() of core/late.' }] }],
      'vue/no-restricted-syntax': ['error', {
        selector: 'VAttribute[directive=true][key.name.name="bind"][key.argument.name=/^(href|src)$/] > VExpressionContainer > :not(CallExpression[callee.name=/^(safeLink|asset)$/])',
        message: 'Addresses go through safeLink(), own pictures through asset().',
      }],
      'vue/multi-word-component-names': 'off',
      'vue/no-mutating-props': ['error', { shallowOnly: true }],
      '@typescript-eslint/no-explicit-any': 'warn',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_', ignoreRestSiblings: true }],
      '@typescript-eslint/no-unused-expressions': 'off',
      '@stylistic/semi': ['error', 'never'],
      '@stylistic/quotes': ['error', 'single', { avoidEscape: true }],
      '@stylistic/indent': ['error', 2, { SwitchCase: 1, ignoredNodes: ['TemplateLiteral *'] }],
      '@stylistic/comma-dangle': ['error', 'always-multiline'],
      '@stylistic/eol-last': 'error',
      '@stylistic/no-trailing-spaces': 'error',
      '@stylistic/max-len': ['error', { code: 140, ignoreStrings: true, ignoreTemplateLiterals: true, ignoreRegExpLiterals: true, ignoreUrls: true }],
      'vue/html-indent': ['error', 2],
    },
  },
  { files: ['**/*.vue'], rules: { '@stylistic/max-len': 'off' } },
  { files: ['app/core/late.ts'], rules: { 'no-restricted-imports': 'off' } },
)
