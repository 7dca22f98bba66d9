export * from './buckets';
export { type AnalyticsEvent, reportAnalytics } from './reporter';
