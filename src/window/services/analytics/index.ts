export { LogReporterAction } from './actions';
export * from './buckets';
export { type AnalyticsEvent, reportAnalytics } from './reporter';
