export { authService } from './authService';
export * from './portal';
