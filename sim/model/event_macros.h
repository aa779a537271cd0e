#pragma once
// Helpers for users of event_list.inc: they apply macro m to each payload field, which the list writes as (Type, Name).
#define EVENT_NOTHING()
#define EVENT_COMMA() ,
#define EVENT_FIELDS(m, between, ...) __VA_OPT__(EVENT_FIELD_1(m, between, __VA_ARGS__))
#define EVENT_FIELD_1(m, between, f, ...) m f __VA_OPT__(between() EVENT_FIELD_2(m, between, __VA_ARGS__))
#define EVENT_FIELD_2(m, between, f, ...) m f __VA_OPT__(between() EVENT_FIELD_3(m, between, __VA_ARGS__))
#define EVENT_FIELD_3(m, between, f, ...) m f __VA_OPT__(between() EVENT_FIELD_4(m, between, __VA_ARGS__))
#define EVENT_FIELD_4(m, between, f, ...) m f __VA_OPT__(between() EVENT_FIELD_5(m, between, __VA_ARGS__))
#define EVENT_FIELD_5(m, between, f, ...) m f __VA_OPT__(between() EVENT_FIELD_6(m, between, __VA_ARGS__))
#define EVENT_FIELD_6(m, between, f, ...) m f __VA_OPT__(between() EVENT_FIELD_7(m, between, __VA_ARGS__))
#define EVENT_FIELD_7(m, between, f, ...) m f __VA_OPT__(between() EVENT_FIELD_8(m, between, __VA_ARGS__))
#define EVENT_FIELD_8(m, between, f) m f
#define EVENT_PARAMETER(Type, Name) const Type& Name
