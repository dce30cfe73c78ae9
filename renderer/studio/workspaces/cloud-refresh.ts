export interface CloudRefresh {
  /** Profiles from other computers come first, before one of them is written to a device. */
  refreshCloudProfilesBeforeDeviceApply(): Promise<boolean>;
}
