const [province = '', city = '', district = ''] = (
  import.meta.env.VITE_DEFAULT_PLACE || '安徽省,马鞍山市,花山区'
).split(',')

/** Apart from `$base`, since only the enrolment form needs it. */
export const defaultPlace = { province, city, district }
