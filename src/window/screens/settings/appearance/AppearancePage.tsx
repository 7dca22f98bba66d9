/*
 * Lets the user choose mode, theme and font sizes, over two separate paths. Mode and theme go to
 * the theme service, whose change event brings the new selection back to the page. Sizes go into
 * the settings hook and are applied to the window in the same step. When the page unmounts, the
 * typography of the config service is applied again, which takes back sizes that were tried but
 * not stored.
 */
import type { AppConfig } from '@shared/app/appConfig';
import { FontPreferences } from '@shared/app/typography';
import { reportAnalytics } from '@window/services/analytics';
import { configService } from '@window/services/config';
import { t } from '@window/services/i18n';
import { type ThemeDefinition, type ThemeMode, ThemeServiceEvent, themeService } from '@window/services/theme';
import { applyTypographyPreferences } from '@window/services/typography';
import { onWindowEvent } from '@window/services/windowEvents';
import { SegmentedChoice, SettingRow } from '@window/widgets';
import { useEffect, useState } from 'react';
import { useSettingsDialog } from '../page';
import { useAppSettings } from '../useStoredSettings';
import { SizeStepper } from './SizeStepper';
import { ThemeTile } from './ThemeTile';

/**
 * The defaults stand in through `??` when the config holds no size; the bounds go to the steppers.
 */
const { UiFontSizeDefault, UiFontSizeMin, UiFontSizeMax } = FontPreferences;
const { CodeFontSizeDefault, CodeFontSizeMin, CodeFontSizeMax } = FontPreferences;

/**
 * The prefix of the id decides the layout: an id such as `classic-x` goes into the upper grid of
 * two columns, any other into the lower one of four. Changing an id can therefore move its tile.
 */
const isClassic = ({ meta }: ThemeDefinition) => meta.id.startsWith('classic-');

/** Mode and theme apply and are stored at once; sizes are tried at once and wait for the save. */
export function AppearancePage() {
  const { fail } = useSettingsDialog();
  const [config, change] = useAppSettings();
  // Passed uncalled, so that React reads it for the first render alone. Afterwards the selection
  // changes through the `DefaultChanged` event and not through the result of `apply`, so the
  // marked tile follows the service.
  const [selection, setSelection] = useState(themeService.getDefaultSelection);
  const [isApplying, setIsApplying] = useState(false);
  // The system's appearance changes it, too.
  useEffect(() => onWindowEvent(ThemeServiceEvent.DefaultChanged, setSelection), []);

  // Sizes that were tried and not saved.
  useEffect(() => () => applyTypographyPreferences(configService.getConfig()), []);

  // `config` is still that of the current render, so the new size is laid over it. With 14 and 12
  // stored, a step of the first to 15 applies 15 and 12; without the merge the window would keep
  // 14.
  const changeFontSize = (size: Pick<AppConfig, 'uiFontSize' | 'codeFontSize'>) => {
    change(size);
    applyTypographyPreferences({ ...config, ...size });
  };
  // Takes a promise of a change already under way, for mode and theme alike. Here `change` is that
  // promise and hides the settings' `change` from above. A rejection is caught, so callers need
  // not wait or handle it, and the busy state ends either way.
  const apply = async (change: Promise<typeof selection>) => {
    setIsApplying(true);
    try {
      // Reports what the service settled on, not what was asked for.
      const { mode, themeId } = await change;
      reportAnalytics({ action: 'vudizizad_appearance_setting_changed', mode, themeId });
    } catch (error) {
      console.error('Failed to change the theme:', error);
      fail(t('themeChangeFailed'));
    }
    setIsApplying(false);
  };

  // Called once for each grid. All tiles share one busy flag, so while one theme is being applied
  // the others take no press either.
  const drawTiles = (themes: ThemeDefinition[]) =>
    themes.map(theme => (
      <ThemeTile
        key={theme.meta.id}
        theme={theme}
        isSelected={theme.meta.id === selection.themeId}
        isBusy={isApplying}
        onSelect={() => apply(themeService.selectDefaultThemeById(theme.meta.id))}
      />
    ));
  const themes = themeService.getAllThemes();

  return (
    <div className="flex flex-col gap-3 py-2">
      <SettingRow label={t('themeMode')}>
        <SegmentedChoice<ThemeMode>
          label={t('themeMode')}
          value={selection.mode}
          options={[
            { value: 'light', label: t('themeModeLight') },
            { value: 'dark', label: t('themeModeDark') },
            { value: 'system', label: t('themeModeSystem') },
          ]}
          onChange={mode => apply(themeService.selectDefaultThemeMode(mode))}
        />
      </SettingRow>
      <fieldset aria-label={t('theme')} className="flex flex-col gap-3">
        <div className="grid grid-cols-2 gap-3">{drawTiles(themes.filter(isClassic))}</div>
        <div className="grid grid-cols-4 gap-3">{drawTiles(themes.filter(theme => !isClassic(theme)))}</div>
      </fieldset>
      <div className="mt-2 divide-y border-t">
        <SettingRow label={t('uiFontSize')}>
          <SizeStepper
            label={t('uiFontSize')}
            value={config.uiFontSize ?? UiFontSizeDefault}
            min={UiFontSizeMin}
            max={UiFontSizeMax}
            onChange={uiFontSize => changeFontSize({ uiFontSize })}
          />
        </SettingRow>
        <SettingRow label={t('codeFontSize')}>
          <SizeStepper
            label={t('codeFontSize')}
            value={config.codeFontSize ?? CodeFontSizeDefault}
            min={CodeFontSizeMin}
            max={CodeFontSizeMax}
            onChange={codeFontSize => changeFontSize({ codeFontSize })}
          />
        </SettingRow>
      </div>
    </div>
  );
}
