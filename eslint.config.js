import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'
import prettier from 'eslint-config-prettier'

// Arrows point down only: a folder may import from those before it in this list, never from those after it.
const floors = ['runtime', 'config', 'store', 'lib', 'kit', 'common', 'app', 'pages*']

const borders = floors.slice(0, -1).map((floor, level) => ({
  files: [`src/${floor}/**`],
  rules: {
    'no-restricted-imports': [
      'error',
      {
        patterns: [
          {
            group: floors.slice(level + 1).flatMap((above) => [`@/${above}/**`, `**/../${above}/**`]),
            message: `${floor}/ stands below this folder.`,
          },
        ],
      },
    ],
  },
}))

export default ts.config(
  { ignores: ['dist', 'src/kit/components.d.ts'] },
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
  ...borders,
  prettier,
)
