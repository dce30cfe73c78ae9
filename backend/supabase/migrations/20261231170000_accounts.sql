-- Everything that the studio stores for its accounts. Users can only access their own rows, and can only write the
-- columns that the studio sends.

-- Clients have no access to this schema.
create schema private;

create table public.device_profiles (
  user_id uuid not null references auth.users (id) on delete cascade,
  peripheral_type text not null check (peripheral_type in ('keyboard', 'mouse', 'headset')),
  model_key text not null check (length(model_key) between 1 and 100),
  client_profile_id text not null check (length(client_profile_id) between 1 and 200),
  name text not null check (length(name) <= 1000),
  avatar_path text check (length(avatar_path) <= 1000),
  schema_version integer not null default 2,
  -- jsonb would add spaces, so that the text could be longer than the studio has calculated.
  payload json not null check (json_typeof(payload) = 'object' and octet_length(payload::text) <= 262144),
  -- Set if the profile was deleted. The row stays, so that other computers delete the profile too.
  deleted_at timestamptz,
  revision bigint not null,
  updated_at timestamptz not null,
  last_applied_at timestamptz,
  primary key (user_id, peripheral_type, model_key, client_profile_id)
);

create table public.user_peripherals (
  user_id uuid not null references auth.users (id) on delete cascade,
  peripheral_type text not null check (peripheral_type in ('keyboard', 'mouse', 'headset')),
  model_key text not null check (length(model_key) between 1 and 100),
  display_name text not null check (length(display_name) <= 1000),
  first_connected_at timestamptz not null default now(),
  last_connected_at timestamptz not null default now(),
  primary key (user_id, peripheral_type, model_key)
);

create table public.user_settings (
  user_id uuid primary key references auth.users (id) on delete cascade,
  schema_version integer not null default 1,
  settings jsonb not null check (jsonb_typeof(settings) = 'object' and octet_length(settings::text) <= 16384)
);

-- Increases the revision when a profile's content changes. The studio only downloads profiles whose revision it doesn't
-- know.
create function private.count_revision() returns trigger
language plpgsql set search_path = '' as $$
begin
  if new.deleted_at is not null then
    new.payload := '{}';
  end if;
  if tg_op = 'INSERT' then
    new.revision := 1;
    new.updated_at := clock_timestamp();
  elsif (new.payload::jsonb, new.name, new.schema_version, new.deleted_at)
    is distinct from (old.payload::jsonb, old.name, old.schema_version, old.deleted_at)
  then
    new.revision := old.revision + 1;
    new.updated_at := clock_timestamp();
  else
    new.revision := old.revision;
    new.updated_at := old.updated_at;
  end if;
  return new;
end
$$;

create trigger count_revision before insert or update on public.device_profiles
for each row execute function private.count_revision();

-- Runs after the rules have checked that the row belongs to the user.
create function private.limit_profiles() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  surplus bigint;
  removed bigint;
begin
  -- Prevents two computers from both taking the last place.
  perform pg_advisory_xact_lock(hashtextextended(new.user_id::text, 0));

  if 20 < (
    select count(*) from public.device_profiles
    where user_id = new.user_id and peripheral_type = new.peripheral_type and model_key = new.model_key
      and deleted_at is null
  ) then
    raise exception 'A device can have 20 profiles.' using errcode = 'check_violation';
  end if;

  -- Removes the oldest deleted profiles if there are too many.
  select count(*) - 200 into surplus from public.device_profiles where user_id = new.user_id;
  if surplus > 0 then
    delete from public.device_profiles where ctid = any (array(
      select ctid from public.device_profiles
      where user_id = new.user_id and deleted_at is not null
      order by updated_at limit surplus
      for update skip locked
    ));
    get diagnostics removed = row_count;
    if removed < surplus then
      raise exception 'An account can hold 200 profiles.' using errcode = 'check_violation';
    end if;
  end if;
  return null;
end
$$;

create trigger limit_new_profiles after insert on public.device_profiles
for each row execute function private.limit_profiles();

create trigger limit_revived_profiles after update on public.device_profiles
for each row when (old.deleted_at is not null and new.deleted_at is null)
execute function private.limit_profiles();

-- Removes passwords, because the studio only signs in by mail and with Google. A stranger could have created the
-- account with a password, which would still work after the owner of the address starts to use it.
create function private.drop_password() returns trigger
language plpgsql set search_path = '' as $$
begin
  new.encrypted_password := '';
  return new;
end
$$;

create trigger drop_password before insert or update of encrypted_password on auth.users
for each row execute function private.drop_password();

alter table public.device_profiles enable row level security;
alter table public.user_peripherals enable row level security;
alter table public.user_settings enable row level security;

create policy "Own profiles" on public.device_profiles to authenticated
using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
create policy "Own devices" on public.user_peripherals to authenticated
using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
create policy "Own settings" on public.user_settings to authenticated
using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));

-- The service gives all users access to new tables.
revoke all on public.device_profiles, public.user_peripherals, public.user_settings from anon, authenticated;
grant select on public.device_profiles, public.user_peripherals, public.user_settings to authenticated;

grant
  insert (
    user_id, peripheral_type, model_key, client_profile_id,
    name, avatar_path, schema_version, payload, deleted_at
  ),
  update (name, avatar_path, schema_version, payload, deleted_at, last_applied_at)
on public.device_profiles to authenticated;

-- An upsert also writes the columns that identify the row.
grant
  insert (user_id, peripheral_type, model_key, display_name, last_connected_at),
  update (user_id, peripheral_type, model_key, display_name, last_connected_at)
on public.user_peripherals to authenticated;
grant
  insert (user_id, schema_version, settings),
  update (user_id, schema_version, settings)
on public.user_settings to authenticated;

insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
values ('profile-avatars', 'profile-avatars', false, 2097152, '{image/jpeg,image/png,image/webp}')
on conflict (id) do update set
  public = excluded.public,
  file_size_limit = excluded.file_size_limit,
  allowed_mime_types = excluded.allowed_mime_types;

-- Allows one picture for the account and one for each of its profiles, all in the folder named after the user.
create policy "Own pictures" on storage.objects to authenticated
using (bucket_id = 'profile-avatars' and split_part(name, '/', 1) = (select auth.uid())::text)
with check (
  bucket_id = 'profile-avatars'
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
