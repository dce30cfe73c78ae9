-- Limits what a single account can store.

create function private.limit_devices() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform pg_advisory_xact_lock(hashtextextended(new.user_id::text, 1));
  if 100 < (select count(*) from public.user_peripherals where user_id = new.user_id) then
    raise exception 'An account can hold 100 devices.' using errcode = 'check_violation';
  end if;
  return null;
end
$$;

create trigger limit_devices after insert on public.user_peripherals
for each row execute function private.limit_devices();

-- Returns how many other pictures a user has. A rule can't count rows of its own table.
create function private.other_pictures(user_id uuid, picture text) returns bigint
language sql stable security definer set search_path = '' as $$
  select count(*) from storage.objects
  where bucket_id = 'profile-avatars' and starts_with(name, user_id || '/') and name <> picture
$$;

-- Adds a limit to the former rule. It also counts pictures whose profiles were deleted: 200 for profiles and one for
-- the account.
alter policy "Own pictures" on storage.objects
with check (
  bucket_id = 'profile-avatars'
  and private.other_pictures((select auth.uid()), objects.name) < 201
  and (
    objects.name = (select auth.uid()) || '/account/avatar'
    or exists (
      select from public.device_profiles as profile
      where profile.user_id = (select auth.uid()) and profile.deleted_at is null
        and objects.name = concat_ws(
          '/', profile.user_id, profile.peripheral_type, profile.model_key, profile.client_profile_id, 'avatar'
        )
    )
  )
);
