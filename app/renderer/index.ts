import '#web/app/main'
