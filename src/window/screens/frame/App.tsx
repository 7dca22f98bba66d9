import { configService } from '@window/services/config';
import { i18nService, type Language, t, useLanguage } from '@window/services/i18n';
import { themeService } from '@window/services/theme';
import { applyTypographyPreferences } from '@window/services/typography';
import { showErrorToast } from '@window/services/windowEvents';
import type { TextKey } from '@window/texts';
import { SegmentedChoice, Select, ToastHost } from '@window/widgets';
import { useEffect, useState } from 'react';

const LANGUAGES: { value: Language; label: string }[] = [
  { value: 'zh', label: '中文' },
  { value: 'en', label: 'English' },
];

/** Stands in until the application frame takes its place. */
export function App() {
  const language = useLanguage();
  const [version, setVersion] = useState<string>();
  const [themeId, setThemeId] = useState(themeService.getThemeId);

  useEffect(() => {
    start().then(loadedVersion => {
      setThemeId(themeService.getThemeId());
      setVersion(loadedVersion);
    });
  }, []);

  const chooseTheme = async (id: string) => {
    await themeService.selectDefaultThemeById(id).catch(error => showErrorToast(error.message));
    setThemeId(themeService.getThemeId());
  };

  if (version === undefined) return null;
  return (
    <main className="flex h-full flex-col items-center justify-center gap-8">
      <header className="flex flex-col items-center gap-1">
        <img src="./logo.png" alt="" width={72} height={72} draggable={false} />
        <h1 className="mt-4 text-heading font-semibold">Kelvra Vorlo Code</h1>
        <p className="text-text-muted">{version}</p>
      </header>
      <div className="flex gap-3">
        <SegmentedChoice
          label={t('language')}
          value={language}
          options={LANGUAGES}
          onChange={chosen => i18nService.setLanguage(chosen)}
        />
        <Select
          label={t('theme')}
          value={themeId}
          options={themeService.getAllThemes().map(({ meta }) => ({
            value: meta.id,
            label: t(`theme-name-${meta.id}` as TextKey),
          }))}
          onChange={chooseTheme}
        />
      </div>
      <ToastHost />
    </main>
  );
}

async function start(): Promise<string> {
  await configService.init();
  themeService.initialize();
  applyTypographyPreferences(configService.getConfig());
  await i18nService.initialize();
  return window.desktopBridge.appInfo.getVersion();
}
