export { type ApiRequestDeps, registerApiRequests } from './apiRequests';
export { SIGNED_OUT } from './types';
