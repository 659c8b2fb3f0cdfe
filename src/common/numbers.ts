/**
 * A service may send a record's numbers as texts. Convert them where the reply arrives, so that no screen has to:
 *
 *   export const toBill = (bill: Bill) => withNumbers(bill, 'status', 'pay_amount')
 *
 *   if (data) this.completeData(data.rows.map(toBill), data.total)
 *
 * Ids and times stay as they came: `sameId` and `timeText` take either.
 */
export function withNumbers<Row extends object>(row: Row, ...names: (keyof Row)[]): Row {
  const sent = names.filter((name) => row[name] !== undefined)
  return { ...row, ...Object.fromEntries(sent.map((name) => [name, Number(row[name])])) }
}
