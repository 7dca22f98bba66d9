export { AccountCards } from './AccountCards';
export { LoginButton } from './LoginButton';
