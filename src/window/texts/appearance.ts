/*
 * Names the colour themes in Chinese and English, under keys that begin with `theme-name-`.
 */
import type { Texts } from './form';

export const appearanceTexts = {
  'theme-name-classic-light': ['经典浅色', 'Classic light'],
  'theme-name-classic-dark': ['经典深色', 'Classic dark'],
  'theme-name-paper': ['纸页', 'Paper'],
  'theme-name-meadow': ['草甸', 'Meadow'],
  'theme-name-harbour': ['夜港', 'Harbour'],
  'theme-name-ember': ['余烬', 'Ember'],
} satisfies Texts;
