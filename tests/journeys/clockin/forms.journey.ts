import { formJourneys, TYPED } from '../forms.ts'

formJourneys([
  {
    name: 'a clock-in rule',
    account: 'admin',
    other: 'leader',
    address: '/pages_work/clock/ruleAdd',
    fill: (phone) => phone.type('请输入规则名称', TYPED),
  },
])
