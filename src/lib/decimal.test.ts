/*
 * Runs the operations on fractions, exponents, texts and non-numbers. `toBe` allows no tolerance,
 * so a result that is off by a binary rounding fails, as plain 0.1 + 0.2 would.
 */
import { expect, test } from 'vitest'
import { accAdd, accDiv, accFixed, accMul, accSub, accSum } from './decimal'

test.each([
  [accAdd, 0.1, 0.2, 0.3],
  [accAdd, -0.5, 0.25, -0.25],
  [accAdd, '1.50', 1, 2.5],
  [accAdd, 'abc', 2, 2],
  [accAdd, Infinity, 2, 2],
  [accAdd, 1e-7, 2e-7, 3e-7],
  [accSub, 0.3, 0.1, 0.2],
  [accMul, 0.1, 0.2, 0.02],
  [accMul, -1.5, 2, -3],
  [accMul, 1e21, 0.5, 5e20],
  [accDiv, 0.3, 0.1, 3],
  [accDiv, 0.9, 3, 0.3],
  [accDiv, 1, 0, Infinity],
  [accDiv, 0, 0, NaN],
])('%o of %s and %s is %s', (operation, a, b, result) => {
  expect(operation(a, b)).toBe(result)
})

test('sums stay exact', () => {
  expect([accSum(), accSum(0.1, '0.2', 0.4)]).toEqual([0, 0.7])
})

test('halves round up in fixed notation', () => {
  // In plain floating point, 1.005 × 100 is just under 100.5 and would round down. -0.04 rounds to
  // -0, which `toFixed` writes without a sign.
  const texts = [accFixed(15.075, 2), accFixed(1.005, 2), accFixed(-0.04, 1), accFixed(76, 1)]
  expect(texts).toEqual(['15.08', '1.01', '0.0', '76.0'])
})
