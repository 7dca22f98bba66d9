import type { Texts } from './form';

export const engineTexts = {
  coworkOpenClawNotInstalledNotice: ['智能体引擎尚未安装', 'The agent engine is not installed'],
  coworkOpenClawInstalling: ['正在安装智能体引擎', 'Installing the agent engine'],
  coworkOpenClawReadyNotice: ['智能体引擎已就绪', 'The agent engine is ready'],
  coworkOpenClawStarting: ['正在启动智能体引擎', 'Starting the agent engine'],
  coworkOpenClawError: ['智能体引擎未能启动', 'The agent engine could not start'],
  coworkOpenClawRunning: ['智能体引擎运行中', 'The agent engine is running'],
} satisfies Texts;
