export { MainTopBar } from './MainTopBar';
export { type MainView, useFrame } from './mainView';
