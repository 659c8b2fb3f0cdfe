import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'
import prettier from 'eslint-config-prettier'

// Arrows point down only: a folder of src may import from those before it in this list, never from those after it.
const floors = ['runtime', 'config', 'store', 'lib', 'bluetooth', 'kit', 'common', 'app', 'pages']

const SOURCE = fileURLToPath(new URL('./src/', import.meta.url))

/** The folder right below src in which a file lies. */
const folderOf = (path) => (path.startsWith(SOURCE) ? path.slice(SOURCE.length).split('/')[0] : '')

/** "pages_mine" stands on the floor of the pages. */
const levelOf = (folder) => floors.indexOf(folder.replace(/^pages_.*/, 'pages'))

const borders = {
  create({ filename, report }) {
    const own = folderOf(filename)
    const check = ({ source }) => {
      const path = source?.value
      if (typeof path !== 'string' || !/^(@|\.\.?)(\/|$)/.test(path)) return
      const target = folderOf(path.startsWith('@') ? SOURCE + path.slice(2) : resolve(filename, '..', path))
      if (target === own || levelOf(own) < 0 || levelOf(target) < levelOf(own)) return
      report({ node: source, message: `${own}/ may not use ${target}/: it doesn't stand below.` })
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportAllDeclaration: check,
      ExportNamedDeclaration: check,
    }
  },
}

/** `this.$fn.arr.sort(…)` gives a new list, where the rule sees a change of the component. */
const pureComputed = vue.rules['no-side-effects-in-computed-properties']
const pureComputedWithHelpers = {
  ...pureComputed,
  create(context) {
    const report = (problem) => {
      if (!context.sourceCode.getText(problem.node).startsWith('this.$fn.')) context.report(problem)
    }
    return pureComputed.create(Object.create(context, { report: { value: report } }))
  },
}

export default ts.config(
  { ignores: ['dist', 'shells', 'src/kit/components.d.ts'] },
  ts.configs.recommended,
  vue.configs['flat/recommended'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: ts.parser } },
  },
  {
    rules: {
      'no-undef': 'off',
      eqeqeq: ['error', 'smart'],
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/prop-name-casing': 'off',
      // A service of the App adds its operations to the App's type this way.
      '@typescript-eslint/no-empty-object-type': ['error', { allowInterfaces: 'with-single-extends' }],
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', caughtErrors: 'none' }],
    },
  },
  {
    plugins: { house: { rules: { borders, 'pure-computed': pureComputedWithHelpers } } },
    rules: {
      'house/borders': 'error',
      'house/pure-computed': 'error',
      'vue/no-side-effects-in-computed-properties': 'off',
    },
  },
  {
    files: ['tests/journeys/**'],
    rules: {
      'no-restricted-properties': [
        'error',
        {
          object: 'expect',
          property: 'poll',
          message: 'Journeys run side by side, where it fails: vi.waitFor.',
        },
      ],
    },
  },
  prettier,
)
