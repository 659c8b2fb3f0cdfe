import { editorJourneys, formJourneys, TYPED } from '../forms.ts'

formJourneys([
  {
    name: 'a clock-in rule',
    account: 'admin',
    other: 'leader',
    address: '/pages_work/clock/ruleAdd',
    fill: (phone) => phone.type('请输入规则名称', TYPED),
  },
])

editorJourneys([
  {
    name: 'a stored clock-in rule',
    account: 'admin',
    address: ({ clockin }) => `/pages_work/clock/ruleAdd?id=${clockin.rules[0].id}`,
    button: '确定',
  },
])
