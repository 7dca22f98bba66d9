export { type ApiRequestDeps, registerApiRequests } from './apiRequests';
