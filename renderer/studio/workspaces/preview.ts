/** The page that stands in for a device family without a workspace. */
export interface PeripheralPreview {
  openPeripheralPreview(family: string, modelKey: string): Promise<boolean>;
  renderPeripheralPreview(feature?: string): void;
}
